/** Whoever has dragged something has pressed nothing, wherever the mouse was released. Keys press all the same. */
export function suppressClick() {
  const next = new AbortController();
  const options = { capture: true, signal: next.signal };
  window.addEventListener('click', (event) => event.detail && event.stopPropagation(), options);
  window.addEventListener('pointerdown', () => next.abort(), options);
}
