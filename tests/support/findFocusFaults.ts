/**
 * Checks the focus on the topmost page of a TV. Arrow keys have to reach every control and lead back, and each has to
 * move in its direction. Every focus frame has to be visible. A control with serious effects may have the focus first
 * only if the page is `openedFor` it. Returns the faults as texts. Runs in the page, so everything that it needs is
 * inside the function.
 */
export async function findFocusFaults(openedFor = ''): Promise<string[]> {
  /** The names of controls that start a call or a meeting, or end or remove something. */
  const HAS_SERIOUS_EFFECT =
    /呼叫|拨打|挂断|接听|^(立即|全部)?((开始|结束)\D*$|停止|删除(?!线)|移除|清除|清空|解散|退出|注销|离开|取消会议)/;
  const WORDS = { ArrowUp: 'Up', ArrowDown: 'Down', ArrowLeft: 'Left', ArrowRight: 'Right' };
  type Key = keyof typeof WORDS;
  const KEYS = Object.keys(WORDS) as Key[];
  /** How often to press a key on one control. A wheel has fewer items, and a long text fewer screens. */
  const MAX_PRESSES = 200;
  const MAX_STEPS = 3000;

  const scope = [...document.querySelectorAll<HTMLElement>('[data-scope]')]
    .filter((one) => one.getClientRects().length)
    .pop() as HTMLElement;
  const isControl = (one: Element) =>
    one.isConnected &&
    one.matches(
      'button:enabled, a[href], input:enabled, textarea:enabled, select:enabled, [tabindex="0"], [contenteditable]',
    ) &&
    !one.parentElement?.isContentEditable &&
    !one.closest('[aria-hidden=true]') &&
    one.checkVisibility({ visibilityProperty: true });
  const controls = () => [...scope.querySelectorAll('*')].filter(isControl);
  const labelOf = (one: Element) => (one as HTMLInputElement).labels?.[0]?.textContent;
  const nameOf = (one: Element) =>
    `[${one.ariaLabel || labelOf(one) || one.textContent?.trim().slice(0, 20) || one.outerHTML.slice(0, 99)}]`;
  const faults = new Set<string>();
  /** Waits for the effects of a key press. A message is faster than a timer. */
  const settle = () =>
    new Promise((go) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = go;
      port2.postMessage(0);
    });

  /** For each control, the control to which each key moves the focus. It is the same control if the focus stays. */
  const ways = new Map<Element, Map<Key, Element>>();
  const waysFrom = (control: Element) => {
    const known = ways.get(control) ?? new Map<Key, Element>();
    ways.set(control, known);
    return known;
  };

  /**
   * Presses a key until the focus moves or nothing changes, because the key may first turn a wheel or scroll a text.
   */
  async function pressUntilMoved(key: Key) {
    const from = document.activeElement as Element;
    let changed = false;
    const changes = new MutationObserver(() => {
      changed = true;
    });
    changes.observe(scope, { subtree: true, childList: true, attributes: true });
    const sumOfTops = () => controls().reduce((sum, one) => sum + one.getBoundingClientRect().top, 0);
    for (let presses = 0; presses < MAX_PRESSES; presses++) {
      const before = sumOfTops();
      changed = false;
      from.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      await settle();
      changed ||= sumOfTops() !== before;
      if (changed) await new Promise(requestAnimationFrame).then(settle);
      if (document.activeElement !== from || !changed) break;
    }
    changes.disconnect();
    const to = document.activeElement as Element;
    waysFrom(from).set(key, to);
    if (to !== from && isControl(from) && isControl(to)) {
      checkMove(from, key, to);
      checkFrame(to);
    }
  }

  /** Adds a fault if a TV crops the focus frame of a control. Many TVs crop 2.5 % at each edge. */
  function checkFrame(control: Element) {
    const frame = control.matches('[data-framed]')
      ? control.parentElement?.querySelector('[data-frame]')
      : control;
    if (!frame) return;
    const { left, right, top, bottom } = frame.getBoundingClientRect();
    const isCropped = (start: number, end: number, size: number) =>
      Math.min(start, size - end) < 0.024 * size;
    if (isCropped(left, right, innerWidth) || isCropped(top, bottom, innerHeight))
      faults.add(`the focus frame of ${nameOf(control)} is cropped`);
  }

  /**
   * Returns the edges of a control relative to the direction of a key: the near and the far one, and those at the
   * sides.
   */
  function edgesOf(control: Element, key: Key): [near: number, far: number, start: number, end: number] {
    const { left, right, top, bottom } = control.getBoundingClientRect();
    if (key === 'ArrowUp') return [-bottom, -top, left, right];
    if (key === 'ArrowDown') return [top, bottom, left, right];
    return key === 'ArrowLeft' ? [-right, -left, top, bottom] : [left, right, top, bottom];
  }
  const isInSight = (control: Element) => {
    const { left, right, top, bottom } = control.getBoundingClientRect();
    return control.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2));
  };

  /** Adds a fault if the focus has moved in another direction than that of the key, or has skipped a control. */
  function checkMove(from: Element, key: Key, to: Element) {
    const [near, far, start, end] = edgesOf(from, key);
    const [toNear, toFar, toStart, toEnd] = edgesOf(to, key);
    const aside = Math.max(toStart - end, start - toEnd);
    const isUpright = key === 'ArrowUp' || key === 'ArrowDown';
    // the alphabetical index of a list is beside all its rows
    const isBeside =
      isUpright || aside <= toNear - far || [from, to].some((one) => one.closest('[aria-label=索引]'));
    if (toNear + toFar <= near + far || !isBeside)
      faults.add(`${WORDS[key]} jumps from ${nameOf(from)} to ${nameOf(to)}, which isn't in that direction`);
    const skipped = controls().find((other) => {
      const [otherNear, otherFar, otherStart, otherEnd] = edgesOf(other, key);
      const isBetween = otherNear >= far && otherFar <= toNear;
      const isInLine = otherStart < Math.min(end, toEnd) && otherEnd > Math.max(start, toStart);
      return isBetween && isInLine && isInSight(other);
    });
    if (skipped)
      faults.add(`${WORDS[key]} jumps from ${nameOf(from)} over ${nameOf(skipped)} to ${nameOf(to)}`);
  }

  /** Returns the keys that move the focus from a control to the nearest one that matches. */
  function wayTo(from: Element, fits: (control: Element) => boolean): Key[] | undefined {
    const found = new Map<Element, Key[]>([[from, []]]);
    for (const [control, way] of found) {
      if (fits(control)) return way;
      for (const [key, to] of ways.get(control) ?? []) if (!found.has(to)) found.set(to, [...way, key]);
    }
    return undefined;
  }
  /**
   * Replaces a removed control by the new one with its name, because a long list renders a row again when it is
   * scrolled into view.
   */
  function replaceRemoved(control: Element) {
    const before = [...ways.keys()].find((one) => !one.isConnected && nameOf(one) === nameOf(control));
    if (!before || ways.has(control)) return;
    ways.set(control, waysFrom(before)).delete(before);
    for (const known of ways.values())
      for (const [key, to] of known) if (to === before) known.set(key, control);
    if (start === before) start = control;
  }
  const untried = (control: Element) => KEYS.find((key) => !waysFrom(control).has(key));

  let start = document.activeElement as Element;
  for (let steps = 0; steps < MAX_STEPS; steps++) {
    controls().forEach(replaceRemoved);
    const at = document.activeElement as Element;
    const way = wayTo(at, (control) => untried(control) !== undefined);
    if (way) await pressUntilMoved(way[0] ?? (untried(at) as Key));
    else {
      // no untested key can be reached from here, so continue at another control
      const next = [...ways.keys(), ...controls()].find((control) => isControl(control) && untried(control));
      if (!next) break;
      (next as HTMLElement).focus();
    }
  }
  const wanted = controls().find((control) => control.matches('[data-autofocus]'));
  for (const control of wanted ? [wanted] : controls()) {
    const name = nameOf(control).slice(1, -1);
    const canGetFocusFirst = control === wanted || !control.matches('[data-harm]');
    if (canGetFocusFirst && HAS_SERIOUS_EFFECT.test(name) && name !== openedFor)
      faults.add(`may open on ${nameOf(control)}, which has serious effects and needs data-harm`);
  }
  for (const control of controls()) {
    if (!wayTo(start, (other) => other === control)) faults.add(`no arrow key leads to ${nameOf(control)}`);
    else if (!wayTo(control, (other) => other === start))
      faults.add(`no way leads back from ${nameOf(control)} to ${nameOf(start)}`);
  }
  return [...faults];
}
