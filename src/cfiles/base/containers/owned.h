// Owned<T>: the one owner of a record on the heap. Creators hand their record out through it; a plain pointer or a
// reference only borrows.
//
// The owner calls the module's free routine, which the record names:
//
//   struct Mesh;
//   void mesh_Free(Mesh *&mesh);  // frees it and clears the pointer
//   struct Mesh {
//     static constexpr auto kFree = &mesh_Free;
//   };
//
// A record that names none is deleted. To free early, reset() the owner.
#pragma once

#include <memory>
#include <utility>

template <class T>
struct FreeRecord {
  void operator()(T *record) const {
    static_assert(sizeof(T) > 0, "include the record's header where its owner ends");
    if constexpr (requires { T::kFree; }) {
      T::kFree(record);
    } else {
      delete record;
    }
  }
};

template <class T>
using Owned = std::unique_ptr<T, FreeRecord<T>>;

template <class T, class... Arguments>
Owned<T> MakeOwned(Arguments &&...arguments) {
  return Owned<T>(new T(std::forward<Arguments>(arguments)...));
}
