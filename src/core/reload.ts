/** Reloads the application. Unlike the browser's button, this doesn't ask the user about unsaved changes. */
export function reload() {
  addEventListener('beforeunload', (event) => event.stopImmediatePropagation(), true);
  location.reload();
}
