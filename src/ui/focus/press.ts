let isPressed = false;

export function notePress() {
  isPressed = true;
  // Runs right after the current task. Not with `clock`, because a test may have stopped that.
  setTimeout(() => {
    isPressed = false;
  });
}

/** Whether the current task handles a key or a click. Everything else happens without the user. */
export const isHandlingPress = () => isPressed;
