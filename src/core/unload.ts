let isAllowed = false;

/** Lets the browser ask the user before they reload or close the window while `hasChanges` returns true. */
export function askBeforeUnload(hasChanges: () => boolean, abortSignal: AbortSignal) {
  const ask = (event: BeforeUnloadEvent) => {
    if (isAllowed || !hasChanges()) return;
    event.preventDefault();
    event.returnValue = true; // for browsers of 2023 and before
  };
  window.addEventListener('beforeunload', ask, { signal: abortSignal });
}

/**
 * Runs a navigation of the application itself without asking about unsaved changes, for example a reload or the call of a
 * phone number.
 */
export function unloadWithoutAsking(navigate: () => void) {
  isAllowed = true;
  navigate(); // the event is fired during this call
  isAllowed = false;
}

/** Reloads the application without asking about unsaved changes. */
export const reload = () => unloadWithoutAsking(() => location.reload());
