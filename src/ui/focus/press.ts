let isPressed = false;

export function notePress() {
  isPressed = true;
  // The browser's own timer: it ends with the current task, also if a test controls `clock`.
  setTimeout(() => {
    isPressed = false;
  });
}

/** Whether the current task handles a key or a click. Everything else happens without the user. */
export const isHandlingPress = () => isPressed;
