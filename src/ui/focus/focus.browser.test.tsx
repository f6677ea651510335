import { signal } from '@preact/signals';
import { type ComponentChildren, render } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { DeviceClass, deviceClass } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { LongText } from '../moving/LongText';
import { showActionSheet } from '../overlays/actionSheet';
import { showAlert } from '../overlays/alerts';
import { showBusy } from '../overlays/busy';
import { Layers } from '../overlays/Layers';
import { showPopMenu } from '../overlays/popMenu';
import { showTextAlert } from '../overlays/textAlert';
import { Waiting } from '../overlays/Waiting';
import { press } from './keys.testing';
import { manageFocus } from './manageFocus';
import { Scope } from './Scope';
import { look } from './scopes';

let root: HTMLElement;
let abortController: AbortController;

beforeEach(() => {
  deviceClass.value = DeviceClass.tv;
  root = document.body.appendChild(document.createElement('div'));
  abortController = new AbortController();
});
afterEach(() => {
  vi.restoreAllMocks();
  clock.use();
  abortController.abort();
  render(null, root);
  root.remove();
});

function show(page: ComponentChildren) {
  render(
    <>
      <Scope>{page}</Scope>
      <Layers />
    </>,
    root,
  );
  manageFocus(abortController.signal);
}

const focused = () => {
  const at = document.activeElement as HTMLElement;
  return at.textContent || (at as HTMLInputElement).placeholder || at.tagName;
};
/** Presses Enter like a user who hasn't seen the page yet. `press` presses it like one who has. */
const pressEnterWithoutLooking = () => userEvent.keyboard('{Enter}');
const pressable = (name: string, press?: () => void) => (
  <div key={name}>
    <button type="button" onClick={press}>
      {name}
    </button>
  </div>
);
const button = (name: string) => pressable(name);

test('an alert gets the focus, keeps it and returns it when it closes', async () => {
  show([button('甲'), button('乙')]);
  await press('{ArrowDown}');
  expect(focused()).toBe('乙');

  const answer = showAlert({ content: '结束会议？', confirm: '结束', cancel: '取消' });
  await expect.poll(focused).toBe('结束');
  await press('{ArrowUp}{ArrowRight}{Tab}');
  expect(focused()).toBe('取消');
  await press('{ArrowRight}{Enter}');
  await expect.poll(focused).toBe('乙');
  expect(await answer).toBe(true);
});

test('a key pressed before the next frame already goes to the new page', async () => {
  const below = vi.fn();
  const isOpen = signal(false);
  const Over = () => (isOpen.value ? <Scope>{button('乙')}</Scope> : null);
  show([
    <button key="below" type="button" onKeyDown={below}>
      甲
    </button>,
    <Over key="over" />,
  ]);
  const control = root.querySelector('button') as HTMLElement;
  control.focus();
  isOpen.value = true;
  while (!root.textContent?.includes('乙')) await undefined;
  await undefined; // the MutationObserver has run
  control.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
  expect([focused(), below.mock.calls.length]).toEqual(['乙', 0]);
});

test('a held Escape closes only the menu', async () => {
  show([button('甲'), button('乙')]);
  void showAlert({ content: '结束会议？', confirm: '结束' });
  showPopMenu(root, [{ title: '导出', run: () => expect.unreachable() }]);
  await expect.poll(focused).toBe('导出');
  await press('{Escape>5/}');
  await expect.poll(focused).toBe('结束');
  await press('{Escape}');
  await expect.poll(focused).toBe('甲');
});

test('after an Enter has opened or closed an alert, ignores further Enters for 400 ms', async () => {
  const time = new TestTime();
  const answers: unknown[] = [];
  const ask = async () => answers.push(await showAlert({ content: '结束会议？', confirm: '结束' }));
  show(
    <button type="button" onClick={ask}>
      更多
    </button>,
  );
  await press('{Enter}');
  await expect.poll(focused).toBe('结束');
  await pressEnterWithoutLooking();
  await time.advance(399);
  await userEvent.keyboard('{ArrowDown}5{Enter}');
  expect(focused()).toBe('结束');
  await time.advance(400);
  await pressEnterWithoutLooking();
  await expect.poll(focused).toBe('更多');
  await time.advance(399);
  await pressEnterWithoutLooking();
  await time.advance(500);
  expect([focused(), answers]).toEqual(['更多', [true]]);
});

test('ignores Enter, space and Escape at first if an alert appears while the user is typing', async () => {
  const time = new TestTime();
  show(button('甲'));
  const answer = showAlert({ content: '开启摄像头？', confirm: '开启', cancel: '保持关闭' });
  await expect.poll(focused).toBe('开启');
  for (const key of ['{Enter}', '{Enter}', ' ', ' ', '{ >3/}', ' ']) {
    await userEvent.keyboard(key);
    await time.advance(250);
  }
  await userEvent.keyboard('{Escape}');
  expect(focused()).toBe('开启');
  await time.advance(400);
  await userEvent.keyboard('{Escape}');
  await expect.poll(focused).toBe('甲');
  expect(await answer).toBeUndefined();
});

test('ignores an Enter if the focused control was just replaced or changed by itself, not if it is unchanged', async () => {
  new TestTime();
  const pressed: string[] = [];
  const isOn = signal(false);
  const rows = signal(['甲', '乙', '丙']);
  const List = () => (
    <>
      {rows.value.map((name) => pressable(name, () => pressed.push(name)))}
      <button type="button" aria-pressed={isOn.value} onClick={() => pressed.push('静音')}>
        静音
      </button>
    </>
  );
  show(<List />);
  await press('{Enter}');
  const done = showBusy();
  await expect.poll(focused).toBe('请求中...');
  await pressEnterWithoutLooking();
  done();
  await expect.poll(focused).toBe('甲');
  await pressEnterWithoutLooking();
  expect(pressed.join('')).toBe('甲甲');

  rows.value = ['乙', '丙'];
  await expect.poll(focused).toBe('乙');
  await pressEnterWithoutLooking();
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowDown}');
  isOn.value = true;
  await expect.poll(() => document.activeElement?.ariaPressed).toBe('true');
  await pressEnterWithoutLooking();
  expect(pressed.join('')).toBe('甲甲丙');
  await press('{Enter}');
  expect(pressed.join('')).toBe('甲甲丙静音');
});

test.each([
  ['nothing', [], '返回'],
  ['rows', ['甲'], '甲'],
])('ignores an Enter on 返回 while a page is loading that will contain %s', async (_, loaded, last) => {
  const time = new TestTime();
  const pressed: string[] = [];
  const named = (name: string) => pressable(name, () => pressed.push(name));
  const rows = signal<string[] | undefined>(undefined);
  const List = () => <>{rows.value?.map(named) ?? <Waiting />}</>;
  show([<header key="bar">{named('返回')}</header>, <List key="list" />]);
  await press('5{Enter}');
  expect([focused(), pressed]).toEqual(['返回', []]);
  rows.value = loaded;
  await expect.poll(() => root.textContent).not.toContain('加载中');
  await pressEnterWithoutLooking();
  expect([focused(), pressed]).toEqual([last, last === '返回' ? [last] : []]);
  await time.advance(100);
});

test('accepts an Enter at once after the text of a field has changed', async () => {
  new TestTime();
  const join = vi.fn();
  show([
    <input key="number" aria-label="会议号" />,
    <button key="join" type="button" onClick={join}>
      加入
    </button>,
  ]);
  await userEvent.fill(root.querySelector('input') as Element, '1');
  root.querySelector('button')?.focus();
  await press('{Enter}');
  expect(join).toHaveBeenCalledTimes(1);
});

test('a removed control passes the focus to its neighbour', async () => {
  const rows = signal(['甲', '乙', '丙', '丁']);
  const List = () => <>{rows.value.map(button)}</>;
  show(<List />);
  await press('{ArrowDown}{ArrowDown}');
  rows.value = ['甲', '乙', '丁'];
  await expect.poll(focused).toBe('丁');
});

test('a card that disappears passes the focus to the control with data-autofocus', async () => {
  const isThere = signal(true);
  const Notice = () => <div data-passing>{isThere.value && button('加入')}</div>;
  show([
    button('离开'),
    <Notice key="notice" />,
    <div key="far" style={{ paddingTop: '200px' }}>
      <button type="button" data-autofocus>
        工具栏
      </button>
    </div>,
  ]);
  await press('{ArrowUp}');
  expect(focused()).toBe('加入');
  isThere.value = false;
  await expect.poll(focused).toBe('工具栏');
});

test('the first taps on a new card go to the page behind it', () => {
  show(<div data-passing>{button('加入')}</div>);
  const notice = root.querySelector('[data-passing] > *') as HTMLElement;
  const { x, y } = notice.getBoundingClientRect();
  const isReached = () => notice.contains(document.elementFromPoint(x + 5, y + 5));
  const [unseen] = notice.getAnimations() as [Animation];
  unseen.pause();
  unseen.currentTime = 399;
  expect(isReached()).toBe(false);
  unseen.finish();
  expect(isReached()).toBe(true);
});

test('the next row gets the focus when Enter removes a row, also after the page has moved', async () => {
  const rows = signal(['甲', '乙', '丙', '丁']);
  const Row = ({ name }: { name: string }) => {
    const remove = () => {
      rows.value = rows.value.filter((one) => one !== name);
    };
    return (
      <div>
        <button type="button" onClick={remove}>
          {name}
        </button>
      </div>
    );
  };
  const List = () => (
    <>
      {rows.value.map((name) => (
        <Row key={name} name={name} />
      ))}
    </>
  );
  show(<List />);
  await press('{ArrowDown}');
  root.style.paddingTop = '200px';
  await press('{Enter}');
  await expect.poll(focused).toBe('丙');
});

test('a control that stays disabled passes the focus to its neighbour', async () => {
  const time = new TestTime();
  const isOff = signal(false);
  const Month = () => (
    <>
      {button('返回')}
      <button type="button" disabled={isOff.value}>
        上个月
      </button>
    </>
  );
  show(<Month />);
  await press('{ArrowDown}');
  isOff.value = true;
  await expect.poll(focused).not.toBe('上个月');
  isOff.value = false;
  await expect.poll(focused).toBe('上个月');
  isOff.value = true;
  await expect.poll(() => time.advance(500).then(focused)).toBe('返回');
});

test('a button that disappears beside a long field passes the focus to the field', async () => {
  const isSent = signal(false);
  const Row = () => (
    <div style={{ display: 'flex', height: '40px' }}>
      <input placeholder="验证码" style={{ flex: 1 }} />
      {!isSent.value && <button type="button">获取</button>}
    </div>
  );
  show([
    <Row key="row" />,
    <div key="below" style={{ paddingTop: '40px', textAlign: 'right' }}>
      {button('登录')}
    </div>,
  ]);
  await press('{ArrowRight}');
  expect(focused()).toBe('获取');
  isSent.value = true;
  await expect.poll(focused).toBe('验证码');
});

test('the content gets the focus when it has loaded, if only the title bar had a control before', async () => {
  const rows = signal<string[]>([]);
  const List = () => <>{rows.value.map(button)}</>;
  show([<header key="bar">{button('返回')}</header>, <List key="list" />]);
  expect(focused()).toBe('返回');
  await press('{ArrowDown}');
  rows.value = ['甲'];
  await expect.poll(focused).toBe('甲');
});

test('the content gets the focus when it has loaded, also if the user pressed keys before', async () => {
  const isLoaded = signal(false);
  const Page = () => <>{isLoaded.value && button('甲')}</>;
  show(<Page />);
  await press('{Enter}{ArrowDown}');
  isLoaded.value = true;
  await expect.poll(focused).toBe('甲');
});

test('on a phone, only a control with data-autofocus gets the focus, also if it loads late', async () => {
  deviceClass.value = DeviceClass.phone;
  const field = signal(false);
  const Page = () => <>{field.value && <input placeholder="手机号" data-autofocus />}</>;
  show([button('返回'), <Page key="page" />]);
  expect(document.activeElement?.matches('[data-scope]')).toBe(true);
  field.value = true;
  await expect.poll(focused).toBe('手机号');
});

test('arrow keys leave a text field when the caret is at its end', async () => {
  const fields = [
    <input key="1" placeholder="会议号" />,
    <textarea key="2" placeholder="留言" style={{ display: 'block' }} />,
    button('入会'),
  ];
  show(fields);
  expect(focused()).toBe('会议号');
  await press('{ArrowDown}{ArrowDown}');
  expect(focused()).toBe('入会');

  await press('{ArrowUp}{Enter}ab{ArrowLeft}c');
  expect((document.activeElement as HTMLTextAreaElement).value).toBe('acb');
  await press('{ArrowRight}{ArrowRight}');
  await press('{ArrowDown}');
  await expect.poll(focused).toBe('入会');
});

test('on a TV, Enter opens the keyboard of a text field and closes it', async () => {
  show(<input placeholder="验证码" data-autofocus />);
  const field = document.activeElement as HTMLInputElement;
  expect(field.inputMode).toBe('none');
  await press('{Tab}{Enter}');
  expect([focused(), field.inputMode]).toEqual(['验证码', '']);
  await press('1{Enter}');
  await expect.poll(() => [focused(), field.inputMode]).toEqual(['验证码', 'none']);
});

test('the down key scrolls through a long text before it reaches the button below', async () => {
  show(
    <div style={{ height: '300px', overflow: 'auto' }}>
      {button('返回')}
      <p style={{ height: '2000px' }}>隐私政策</p>
      {button('同意')}
    </div>,
  );
  await press('{ArrowDown}');
  expect(focused()).toBe('返回');
  for (let step = 0; step < 12; step++) await press('{ArrowDown}');
  expect(focused()).toBe('同意');
});

test('arrow keys leave a list only at its first and last row', async () => {
  show([
    button('上'),
    <div key="list" style={{ height: '50px', overflow: 'auto' }}>
      {['甲', '乙', '丙', '丁'].map(button)}
    </div>,
    button('下'),
  ]);
  const way = [];
  for (const key of 'Down '.repeat(5).concat('Up '.repeat(5)).trim().split(' ')) {
    await press(`{Arrow${key}}`);
    way.push(focused());
  }
  expect(way.join('')).toBe('甲乙丙丁下丁丙乙甲上');
});

test('the down key leads from the field of an alert to the confirm button', async () => {
  show(button('甲'));
  const answer = showTextAlert({ title: '改名', hintText: '名称', confirm: '确定' });
  await expect.poll(focused).toBe('名称');
  await press('{ArrowDown}');
  expect(focused()).toBe('确定');
  await press('{Escape}');
  expect(await answer).toBeUndefined();
});

test('in Safari, an Escape that ends the composition of a word closes no alert', async () => {
  show(button('甲'));
  const answer = showTextAlert({ title: '改名', hintText: '名称', confirm: '确定' });
  await expect.poll(focused).toBe('名称');
  look();
  const endOfWord = { key: 'Escape', keyCode: 229, isComposing: false, bubbles: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', endOfWord));
  await press('{ArrowDown}');
  expect(focused()).toBe('确定');
  await press('{Escape}');
  expect(await answer).toBeUndefined();
});

test('a text that needs scrolling gets the focus and scrolls to its end', async () => {
  const text = signal('短');
  const Notice = () => <LongText class="notice">{text.value}</LongText>;
  show([button('甲'), <Notice key="text" />, button('乙')]);
  const place = root.querySelector<HTMLElement>('.notice')!;
  place.style.height = '100px';
  await press('{ArrowDown}');
  expect(focused()).toBe('乙');
  text.value = '很长的通知。'.repeat(500);
  await expect.poll(() => place.tabIndex).toBe(0);
  await press('{ArrowUp}{ArrowDown}');
  expect([document.activeElement, place.scrollTop]).toEqual([place, 50]);
  while (document.activeElement === place) await press('{ArrowDown}');
  expect([focused(), place.scrollTop]).toEqual(['乙', place.scrollHeight - 100]);
});

test.each([
  ['on a TV', DeviceClass.tv, '返回'],
  ['behind an alert', DeviceClass.phone, '名称'],
])('%s, an embedded page that takes the focus loses it again', async (_, device, expected) => {
  deviceClass.value = device;
  const page =
    '<input autofocus><script>setInterval(() => document.querySelector("input").focus(), 20)</script>';
  show([button('返回'), <iframe key="page" title="隐私政策" srcdoc={page} sandbox="allow-scripts" />]);
  if (expected === '名称')
    void showTextAlert({ title: '改名', hintText: '名称', confirm: '确定' }, abortController.signal);
  await expect.poll(focused).toBe(expected);
  let taken = 0;
  window.addEventListener('blur', () => taken++, { signal: abortController.signal });
  await expect.poll(() => taken).toBeGreaterThan(0);
  await expect.poll(focused).toBe(expected);
});

test('a held Enter clicks once', async () => {
  let pressed = 0;
  show(
    <button type="button" onClick={() => pressed++}>
      静音
    </button>,
  );
  await press('{Shift}{Enter>5/}');
  expect(pressed).toBe(1);
});

test.each(['key', 'touch', 'mouse'])(
  'a double press by %s turns a switch once, a third press turns it back',
  async (by) => {
    vi.spyOn(clock, 'pause').mockReturnValue(60_000);
    const isOn = signal(false);
    const Switch = () => (
      <button type="button" aria-pressed={isOn.value} onClick={() => (isOn.value = !isOn.value)}>
        麦克风
      </button>
    );
    show(<Switch />);
    look();
    const control = root.querySelector('button') as HTMLElement;
    const states = [];
    for (const count of [1, 2, 3]) {
      const detail = { key: 0, touch: 1, mouse: count }[by];
      if (by === 'key') await userEvent.keyboard('{Enter}');
      else
        control.dispatchEvent(
          new PointerEvent('click', { bubbles: true, pointerType: by, detail, clientX: 700 }),
        );
      await new Promise((drawn) => setTimeout(drawn));
      states.push(isOn.value);
    }
    expect(states).toEqual([true, true, false]);
  },
);

test("a second Enter doesn't close the busy indicator that the first one opened", async () => {
  show(
    <button type="button" onClick={() => showBusy('请求中...')}>
      登录
    </button>,
  );
  await press('{Enter}');
  await expect.poll(focused).toBe('请求中...');
  await press('{Enter}');
  expect(focused()).toBe('请求中...');
  await press('{Escape}');
});

test('the second tap of a double tap does nothing to a layer that the first one opened or closed', async () => {
  const open = vi.fn(() => void showActionSheet('选择操作', [{ title: '删除', run: () => {} }]));
  show(
    <button type="button" onClick={open}>
      更多
    </button>,
  );
  const more = root.querySelector('button') as HTMLElement;
  await userEvent.dblClick(more);
  const sheet = root.querySelector('[role=dialog]') as HTMLElement;
  expect(sheet.textContent).toContain('删除');
  await userEvent.dblClick(sheet, { position: { x: 20, y: 15 } });
  await expect.poll(() => root.querySelector('[role=dialog]')).toBeNull();
  expect(open).toHaveBeenCalledOnce();
  await userEvent.click(more);
  expect(open).toHaveBeenCalledTimes(2);
  await press('{Escape}');
});

test('the second tap of a double tap does nothing while a panel slides in', async () => {
  const panels = signal(0);
  const open = () => void panels.value++;
  const Pages = () => (
    <>
      <Scope>{pressable('会议设置', open)}</Scope>
      {panels.value > 0 && <Scope style={{ position: 'fixed', left: '100%' }}>{button('静音')}</Scope>}
    </>
  );
  show(<Pages />);
  await userEvent.dblClick(root.querySelector('button') as HTMLElement);
  expect(panels.value).toBe(1);
});

test.each([
  { pointerType: 'mouse', details: [1, 2, 3, 4, 5], places: [100, 100, 100, 100, 100] },
  // for taps, `detail` is always 1
  { pointerType: 'touch', details: [1, 1, 1, 1, 1], places: [300, 310, 300, 310, 300] },
  { pointerType: 'touch', details: [1, 1, 1], places: [500, 600, 500] },
])(
  'if quick clicks close layers, ignores every second one, unless it is at another place: $pointerType at $places',
  async (taps) => {
    vi.spyOn(clock, 'pause').mockReturnValue(60_000);
    const open = signal(['甲', '乙', '丙']);
    const close = () => {
      open.value = open.value.slice(0, -1);
    };
    const Stack = () => open.value.map((name) => <Scope key={name}>{pressable(name, close)}</Scope>);
    show(<Stack />);
    for (const [at, clientX] of taps.places.entries()) {
      const { pointerType, details } = taps;
      const tap = { bubbles: true, cancelable: true, pointerType, detail: details[at], clientX };
      [...root.querySelectorAll('button')].pop()?.dispatchEvent(new PointerEvent('click', tap));
      await new Promise((drawn) => setTimeout(drawn));
    }
    expect(open.value).toEqual([]);
  },
);

test('ignores a tap if an alert appears between pointerdown and click', async () => {
  show(button('甲'));
  const event = { bubbles: true, detail: 1 };
  root.querySelector('button')!.dispatchEvent(new PointerEvent('pointerdown', event));
  void showAlert({ content: '开启麦克风？', confirm: '开启' });
  const confirm = () => root.querySelector('[role=alertdialog] button');
  await expect.poll(confirm).not.toBeNull();
  confirm()!.dispatchEvent(new PointerEvent('click', event));
  await new Promise((drawn) => setTimeout(drawn));
  expect(confirm()).not.toBeNull();
});
