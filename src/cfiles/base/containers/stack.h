// Stack<T>: last in, first out, on ring nodes; a stack that has been as deep before allocates nothing.
#pragma once

#include "cfiles/base/containers/ring.h"

template <class T>
struct Stack;

template <class T>
void stack_Free(Stack<T> *&stack) {
  delete std::exchange(stack, nullptr);
}

template <class T>
struct Stack {
  static constexpr void (*kFree)(Stack *&) = &stack_Free<T>;
  Ring<T> pushed;  // oldest first
};

template <class T>
Owned<Stack<T>> stack_Create() {
  return MakeOwned<Stack<T>>();
}

template <class T>
void stack_Push(Stack<T> &stack, std::type_identity_t<T> element) {
  ring_Append(stack.pushed, std::move(element));
}

// False, and `top` unchanged, when the stack is empty.
template <class T>
[[nodiscard]] bool stack_Pop(Stack<T> &stack, T &top) {
  if (stack.pushed.empty()) return false;
  top = std::move(stack.pushed.back());
  ring_RemoveNode(bslist_GetLast(stack.pushed.used), stack.pushed);
  return true;
}

template <class T>
void stack_Clear(Stack<T> &stack) {
  ring_Clear(stack.pushed);
}
