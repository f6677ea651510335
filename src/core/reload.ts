let isReloading = false;

/** Reloads the application. Unlike the browser's button, this doesn't ask the user about unsaved changes. */
export function reload() {
  isReloading = true;
  location.reload();
}

/** Lets the browser ask the user before they reload or close the window while `hasChanges` returns true. */
export function askBeforeUnload(hasChanges: () => boolean, abortSignal: AbortSignal) {
  const ask = (event: BeforeUnloadEvent) => {
    if (isReloading || !hasChanges()) return;
    event.preventDefault();
    event.returnValue = true; // for browsers of 2023 and before
  };
  window.addEventListener('beforeunload', ask, { signal: abortSignal });
}
