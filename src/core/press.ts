let isUnderWay = false;

/** Somebody presses something. */
export function notePress() {
  isUnderWay = true;
  // Ends with the task, whatever clock a test has put in place.
  setTimeout(() => {
    isUnderWay = false;
  });
}

/** Whether what happens now answers a press. What comes otherwise comes by itself, and nobody looks out for it. */
export const isPressed = () => isUnderWay;
