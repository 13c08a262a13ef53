/*
 * Holds an image as tightly packed rows, and writes and reads it as JPEG through libjpeg.
 * SaveToFile and LoadFromFile own the library's struct, while Compress and Decompress do the calls
 * that may fail. A failure jumps back into those two, which return false, so the struct is
 * destroyed on either path and the error text ends up in `message`. The data passes through the
 * buffers of Destination and Source, and the value of the pixel format serves as the number of
 * bytes per pixel.
 */
#include "cppfiles/document/ImageSnapshot.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
// After cstdio, which they need.
#include <jerror.h>
#include <jpeglib.h>

namespace {

constexpr std::int64_t kMostPixels = 64'000'000;
constexpr int kQuality = 80;

// The library leaves a failure by a jump, so nothing with a destructor may come to life between setjmp and its calls.
struct JpegErrorManager : jpeg_error_mgr {
  JpegErrorManager() {
    jpeg_std_error(this);
    output_message = [](j_common_ptr) {};
    // The library's own handler would end the process. The text is formatted first, since the jump
    // leads straight back to setjmp in Compress or Decompress.
    error_exit = [](j_common_ptr library) {
      auto &self = *static_cast<JpegErrorManager *>(library->err);
      self.format_message(library, self.text);
      std::longjmp(self.exit, 1);
    };
  }

  std::jmp_buf exit;
  char text[JMSG_LENGTH_MAX] = {};
};

struct Destination : jpeg_destination_mgr {
  explicit Destination(OutputFile &to) : jpeg_destination_mgr{}, file(to) {
    init_destination = [](j_compress_ptr jpeg) { Flush(jpeg, 0); };
    // The library wants the whole buffer written here, whatever free_in_buffer says. At the end
    // only the used part is written: 4000 bytes when 96 are free.
    empty_output_buffer = [](j_compress_ptr jpeg) { return Flush(jpeg, sizeof buffer); };
    term_destination = [](j_compress_ptr jpeg) { Flush(jpeg, sizeof buffer - jpeg->dest->free_in_buffer); };
  }

  static boolean Flush(j_compress_ptr jpeg, std::size_t count) {
    auto &self = *static_cast<Destination *>(jpeg->dest);
    self.file.Write({reinterpret_cast<char *>(self.buffer), count});
    self.next_output_byte = self.buffer;
    self.free_in_buffer = sizeof buffer;
    return TRUE;
  }

  OutputFile &file;
  JOCTET buffer[4096];
};

struct Source : jpeg_source_mgr {
  explicit Source(InputFile &from) : jpeg_source_mgr{}, file(from) {
    init_source = term_source = [](j_decompress_ptr) {};
    resync_to_restart = jpeg_resync_to_restart;
    fill_input_buffer = Fill;
    skip_input_data = [](j_decompress_ptr jpeg, long count) {
      for (; count > 0; --count, ++jpeg->src->next_input_byte, --jpeg->src->bytes_in_buffer) {
        if (jpeg->src->bytes_in_buffer == 0) Fill(jpeg);
      }
    };
  }

  static boolean Fill(j_decompress_ptr jpeg) {
    auto &self = *static_cast<Source *>(jpeg->src);
    self.next_input_byte = self.buffer;
    // Asks for no more than is left. Blocks are read ahead, so the file may end up past the last
    // byte of the image.
    self.bytes_in_buffer = std::min<std::int64_t>(sizeof buffer, self.file.Remaining());
    if (self.bytes_in_buffer == 0 || self.file.Read(self.buffer, self.bytes_in_buffer) != Status::Ok)
      ERREXIT(jpeg, JERR_INPUT_EOF);
    return TRUE;
  }

  InputFile &file;
  JOCTET buffer[4096];
};

J_COLOR_SPACE SpaceOf(PixelFormat format) { return format == PixelFormat::Rgb ? JCS_RGB : JCS_EXT_RGBA; }

bool Compress(CImageSnapshot &image, Destination &destination, JpegErrorManager &errors, jpeg_compress_struct &jpeg) {
  jpeg.err = &errors;
  // Comes before jpeg_create_compress, which can fail too. The destination is set after that call,
  // because it clears the struct except for a few fields such as err.
  if (setjmp(errors.exit)) return false;
  jpeg_create_compress(&jpeg);
  jpeg.dest = &destination;
  jpeg.image_width = image.GetWidth();
  jpeg.image_height = image.GetHeight();
  jpeg.input_components = static_cast<int>(image.GetFormat());
  jpeg.in_color_space = SpaceOf(image.GetFormat());
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, kQuality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    JSAMPROW row = image.Row(jpeg.next_scanline).data();
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  return true;
}

bool Decompress(Source &source, PixelFormat format, JpegErrorManager &errors, jpeg_decompress_struct &jpeg,
                CImageSnapshot &image) {
  jpeg.err = &errors;
  if (setjmp(errors.exit)) return false;
  jpeg_create_decompress(&jpeg);
  jpeg.src = &source;
  jpeg_read_header(&jpeg, TRUE);
  // jpeg_read_header puts a default here, so the choice must follow it, and jpeg_start_decompress
  // acts on it.
  jpeg.out_color_space = SpaceOf(format);
  if (!image.Resize(jpeg.image_width, jpeg.image_height, format)) return false;
  jpeg_start_decompress(&jpeg);
  while (jpeg.output_scanline < jpeg.output_height) {
    JSAMPROW row = image.Row(jpeg.output_scanline).data();
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_decompress(&jpeg);
  return true;
}

}  // namespace

std::span<std::uint8_t> CImageSnapshot::Row(int y) {
  const std::size_t bytes = std::size_t(width) * static_cast<int>(format);
  return std::span(pixels).subspan(y * bytes, bytes);
}

bool CImageSnapshot::Resize(int newWidth, int newHeight, PixelFormat newFormat) {
  // With the same shape the old pixels stay as they are and are not made white.
  if (!pixels.empty() && newWidth == width && newHeight == height && newFormat == format) return true;
  Clear();
  // In 64 bits, because 50000 x 50000 = 2.5 billion would overflow an int. A refused size leaves
  // the image empty, as Clear has already run.
  const std::int64_t count = std::int64_t{newWidth} * newHeight;
  if (newWidth < 1 || newHeight < 1 || count > kMostPixels) return false;
  pixels.assign(count * static_cast<int>(newFormat), 0xFF);
  width = newWidth;
  height = newHeight;
  format = newFormat;
  return true;
}

bool CImageSnapshot::SaveToFile(OutputFile &file, ImageType type) {
  if (type != ImageType::Jpeg || pixels.empty()) return false;
  Destination destination(file);
  JpegErrorManager errors;
  // Zeroed, so that jpeg_destroy_compress finds nothing to free if the creation failed early.
  jpeg_compress_struct jpeg{};
  const bool saved = Compress(*this, destination, errors, jpeg);
  jpeg_destroy_compress(&jpeg);
  message = errors.text;
  // Flush does not look at the result of a write, so the file's status is asked here.
  return saved && file.status() == Status::Ok;
}

bool CImageSnapshot::LoadFromFile(InputFile &file, PixelFormat wanted, ImageType type) {
  if (type != ImageType::Jpeg) return false;
  Source source(file);
  JpegErrorManager errors;
  jpeg_decompress_struct jpeg{};
  const bool loaded = Decompress(source, wanted, errors, jpeg, *this);
  jpeg_destroy_decompress(&jpeg);
  // A failure midway leaves an image that is only partly decoded.
  if (!loaded) Clear();
  message = errors.text;
  return loaded;
}
