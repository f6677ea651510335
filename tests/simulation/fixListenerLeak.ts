/*
 * Node never frees a listener that was added to an `AbortSignal` with the option `signal`, nor anything that it refers
 * to. That would keep all simulated meetings in memory, so this module removes such listeners in another way.
 */

const add = EventTarget.prototype.addEventListener;

EventTarget.prototype.addEventListener = function (type, listener, options) {
  if (typeof options !== 'object' || !options.signal) return add.call(this, type, listener!, options);
  const { signal, ...others } = options;
  if (signal.aborted) return;
  add.call(this, type, listener!, others);
  const remove = () => this.removeEventListener(type, listener, others);
  add.call(signal, 'abort', remove, { once: true });
};

export {};
