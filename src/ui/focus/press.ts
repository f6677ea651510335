let isUnderWay = false;

export function notePress() {
  isUnderWay = true;
  // Ends with the task, whatever clock a test has put in place.
  setTimeout(() => {
    isUnderWay = false;
  });
}

/** Whether what happens now answers a press. All else comes by itself. */
export const isHandlingPress = () => isUnderWay;
