// TransmitSource: the values of transmit data, one after the other, whatever their form. After a value that is damaged
// or missing it gives zeros.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class TransmitSource {
 public:
  // Passes over a text header, and over the bytes that tell the form.
  explicit TransmitSource(std::string_view bytes);

  bool IsSound() const { return sound; }
  void Fail() { sound = false; }
  // No value takes less than a byte, so more of them can't follow.
  std::size_t BytesLeft() const { return rest.size(); }

  // Codes are those of TransmitField. One that isn't set is 0.
  std::int32_t Integer(char code);
  // Finite, or NaN when it isn't set.
  double Real();
  char Character();
  bool Truth();
  // Whether it is set; if it isn't, it has no values. Only text can say so of a vector as a whole.
  bool StartsVector();
  // The title's length has a code of its own.
  std::string Title();
  std::string Characters(int count);

 private:
  enum class Form { Text, BigEndian, LittleEndian };

  template <class Number>
  Number Binary();
  std::int32_t BinaryIndex();
  void SkipLineEnds();
  char TextCharacter();
  std::string_view TextNumber();

  std::string_view rest;
  Form form = Form::Text;
  char titleCode = 'n';
  int blanksLeft = 0;  // of an escape that stands for several
  bool sound = true;
  char word[64];  // a number that line ends may have cut
};
