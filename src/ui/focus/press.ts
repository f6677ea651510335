let isPressed = false;

export function notePress() {
  isPressed = true;
  // Runs right after the current task. Not with `clock`, because a test may have stopped that.
  setTimeout(() => {
    isPressed = false;
  });
}

/** Whether the current task handles a key or a click. If not, the user hasn't caused what happens in it. */
export const isHandlingPress = () => isPressed;
