/*
 * Renders a page of UI components in three columns, with example values that can be changed by
 * hand. Each section keeps its state in its own signals, hands their values to the components and
 * writes back what the callbacks report, so that headings and neighbouring rows follow. Dialogs
 * and pickers are awaited functions instead: their answer is shown in a notice or written to a
 * signal. Work that takes time is imitated with `clock.sleep`.
 */
import { type Signal, useSignal } from '@preact/signals';
import { Copy, Plus, Search } from 'lucide';
import { clock } from '../../src/core/clock';
import { formatToNormal2, formatToNormal4 } from '../../src/core/dates';
import { durationTransform } from '../../src/core/durations';
import { navigation } from '../../src/core/navigation';
import { clickedUrlAction } from '../../src/screens/textActions';
import { LoginInputView, LoginTitleView } from '../../src/ui/fields/LoginInputView';
import { MyTextField } from '../../src/ui/fields/MyTextField';
import { MASKS } from '../../src/ui/fields/mask';
import { Scope } from '../../src/ui/focus/Scope';
import { Draggable } from '../../src/ui/moving/Draggable';
import { LongText } from '../../src/ui/moving/LongText';
import { Pager } from '../../src/ui/moving/Pager';
import { Slider } from '../../src/ui/moving/Slider';
import { Wheel, Wheels } from '../../src/ui/moving/Wheel';
import { showActionSheet } from '../../src/ui/overlays/actionSheet';
import { showAlert } from '../../src/ui/overlays/alerts';
import { whileBusy } from '../../src/ui/overlays/busy';
import { showNotice } from '../../src/ui/overlays/notice';
import { showPopMenu } from '../../src/ui/overlays/popMenu';
import { showRadioAlert } from '../../src/ui/overlays/radioAlert';
import { showTextAlert } from '../../src/ui/overlays/textAlert';
import { Panel } from '../../src/ui/pages/Panel';
import { TitledPage } from '../../src/ui/pages/TitledPage';
import { CalendarSelect } from '../../src/ui/pickers/CalendarSelect';
import { CustomCalendar } from '../../src/ui/pickers/CustomCalendar';
import { CycleTimeSelectTool } from '../../src/ui/pickers/CycleTimeSelectTool';
import { DatePickOnlyTime, showTvTimePick } from '../../src/ui/pickers/DatePickOnlyTime';
import { showEditTimeSelect } from '../../src/ui/pickers/editTimeSelect';
import { RowSection } from '../../src/ui/rows/OneRowItem';
import {
  ImageButton,
  MyOnlyIconButton,
  MyOnlyTextButton,
  MyOutlinedButton,
  MyTextButton,
} from '../../src/ui/small/buttons';
import { HeaderTitle } from '../../src/ui/small/HeaderTitle';
import { Icon } from '../../src/ui/small/Icon';
import { SegmentBar } from '../../src/ui/small/SegmentBar';
import { SimplePageIndicator } from '../../src/ui/small/SimplePageIndicator';
import styles from './Kit.module.css';
import { Lists } from './Lists';

/** Returns a click handler that shows a notice. */
const notify = (text: string) => () => void showNotice(text);

/**
 * The panel contains `Rows`, and a row of `Rows` calls this function, so panels can be opened from
 * within panels. Each `Rows` has its own signals: a mute type chosen in the panel does not change
 * the rows on the page below.
 */
function openPanel() {
  navigation.show(
    '/panel',
    ({ page }) => (
      <Panel page={page} title="会议设置" subtitle="演示面板">
        <Rows />
      </Panel>
    ),
    { transition: 'panel', overlay: true },
  );
}

function Buttons() {
  return (
    <>
      <HeaderTitle>按钮</HeaderTitle>
      <div class={styles.row}>
        <MyTextButton onClick={notify('登录')}>登录</MyTextButton>
        <MyTextButton disabled>登录</MyTextButton>
        <MyOnlyTextButton onClick={notify('保存')}>保存</MyOnlyTextButton>
        <MyOutlinedButton onClick={notify('取消')}>取消</MyOutlinedButton>
        <MyOnlyIconButton icon={Search} label="搜索" onClick={notify('搜索')} />
        <ImageButton image={<Icon icon={Copy} />} text="复制" onClick={notify('复制')} />
      </div>
    </>
  );
}

function Overlays() {
  // Waits for the dialog to be answered, then shows the raw answer. A truthy answer gives a
  // 'complete' notice, and anything falsy gives a 'fail' notice.
  const ask = async () => {
    const answer = await showAlert({
      title: '有人正在共享',
      content: '继续共享将结束对方的共享',
      confirm: '继续共享',
      cancel: '取消',
    });
    showNotice(`答案 ${answer}`, answer ? 'complete' : 'fail');
  };
  const sheet = () =>
    showActionSheet('更换头像', [
      { title: '拍照', run: notify('拍照') },
      { title: '从相册选择', run: notify('从相册选择') },
    ]);
  // The menu gets the clicked button as its first argument. `currentTarget` is only set while the
  // event is being dispatched, so it has to be read here at once and not after an `await`.
  const menu = (event: MouseEvent) =>
    showPopMenu(
      event.currentTarget as Element,
      [
        { title: '按时间排序', run: notify('按时间排序'), checked: true },
        { title: '按名称排序', run: notify('按名称排序'), checked: false },
        { title: '预约会议', run: notify('预约会议'), leftIcon: Plus },
      ],
      { header: '排序' },
    );
  // An empty or missing answer shows no notice, so giving up and confirming nothing look the same
  // here.
  const rename = async () => {
    const name = await showTextAlert({
      title: '改名',
      content: '请输入新的名称',
      hintText: '名称',
      confirm: '确定',
      maxL: 20,
    });
    if (name) showNotice(name);
  };
  // The answer is put into the text as it is, whatever its value, so this notice appears once the
  // dialog has settled with any result.
  const remove = async () => showNotice(`再次加入 ${await showRadioAlert('从会议中移除 李四')}`);
  return (
    <>
      <HeaderTitle>页面之上</HeaderTitle>
      <div class={styles.row}>
        <MyTextButton onClick={() => showNotice('操作失败', 'fail')}>通知</MyTextButton>
        <MyTextButton onClick={() => whileBusy(clock.sleep(2000), '加载中...')}>等待</MyTextButton>
        <MyTextButton onClick={ask}>提示</MyTextButton>
        <MyTextButton onClick={rename}>改名</MyTextButton>
        <MyTextButton onClick={remove}>移除</MyTextButton>
        <MyTextButton onClick={sheet}>操作表</MyTextButton>
        <MyTextButton onClick={() => clickedUrlAction('example.com')}>链接</MyTextButton>
        <MyTextButton onClick={menu}>菜单</MyTextButton>
      </div>
    </>
  );
}

/**
 * One signal feeds both the bar and the indicator. The indicator has no callback here, so it only
 * follows what is selected in the bar.
 */
function Tabs() {
  const tab = useSignal(0);
  return (
    <>
      <HeaderTitle>标签</HeaderTitle>
      <div class={styles.row}>
        <SegmentBar
          items={['参会人', '等候室']}
          selectedIndex={tab.value}
          onSelect={(index) => {
            tab.value = index;
          }}
        />
        <SimplePageIndicator count={3} currentIndex={tab.value} />
      </div>
    </>
  );
}

/**
 * The inputs receive the signals themselves, not a value with a callback. The title reads
 * `phone.value` while rendering, so a change of that signal updates the title too.
 */
function Fields() {
  const phone = useSignal('13812345678');
  const password = useSignal('');
  return (
    <div class={styles.card}>
      <LoginTitleView title="登录" subTitle="登录后使用更多服务" tel={phone.value} />
      <LoginInputView text={phone} placeholder="请输入手机号/座机号" isDigital autoFocus={false} />
      <LoginInputView
        text={password}
        placeholder="请输入密码"
        isPassword
        errorStr="密码错误"
        autoFocus={false}
      />
    </div>
  );
}

/**
 * 18 characters repeated 30 times give 540, without a line break among them.
 */
const LONG = '我们非常重视您的个人信息和隐私保护。'.repeat(30);

function Texts() {
  const text = useSignal('');
  return (
    <>
      <HeaderTitle>长文本</HeaderTitle>
      <div class={styles.row}>
        <MyTextField text={text} hintText="输入消息..." maxLines={4} maxL={200} isShowCount isShowClear />
      </div>
      <LongText class={styles.text}>{LONG}</LongText>
    </>
  );
}

/**
 * Shows switches, text fields, plain rows and a choice in two sections. The chosen mute type lives
 * in `mute`, which the first section displays and the second one sets.
 */
function Rows() {
  const waiting = useSignal(true);
  const mute = useSignal('不静音');
  const password = useSignal('');
  const number = useSignal('');
  return (
    <>
      <RowSection
        title="会议安全"
        rows={[
          {
            title: '等候室',
            switchOn: waiting.value,
            // `waiting` changes only after half a second, as if a server had to agree first. The
            // promise resolves without a value, unlike that of the next row, which resolves to
            // false.
            switchChange: async (on) => {
              await clock.sleep(500);
              waiting.value = on;
            },
          },
          {
            title: '锁定会议',
            subTitle: '这里会被拒绝',
            switchOn: false,
            // Resolves to false after the wait and changes no signal. As `switchOn` is the
            // constant false as well, the state given to this row stays off.
            switchChange: async () => {
              await clock.sleep(500);
              return false;
            },
          },
          { title: '会议密码', text: password, hintText: '1-10位密码', mask: MASKS.meetingPassword },
          { title: '会议号', text: number, hintText: '请输入会议号', mask: MASKS.meetingNumber },
          { title: '成员静音', rightTitle: mute.value, onPressed: () => openPanel() },
          { title: '版本号', rightTitle: '1.0.0' },
          { title: '退出登录', isAction: true, onPressed: notify('退出登录') },
        ]}
      />
      <RowSection
        title="选择成员静音类型"
        rows={['不静音', '全体静音', '多于6人静音'].map((title) => ({
          title,
          checked: mute.value === title,
          // The rows hold no state of their own: `checked` compares each title with `mute`, so
          // exactly one matches. After pressing 全体静音, that row is checked, the note names it, and
          // the 成员静音 row above shows it as well.
          onPressed: () => {
            mute.value = title;
          },
        }))}
        note={`已选择 ${mute.value}`}
      />
    </>
  );
}

/**
 * Each editable value is a signal that its row formats and an editor changes. The editor is either
 * a `below` function, which renders it with the row, or an async `onPressed`, which awaits a
 * picker. The `below` functions read the signals when called, so they show current values.
 */
function ValueRows() {
  // `new Date()` runs at every render, but `useSignal` keeps the value of the first one, so the
  // chosen start does not drift with the clock.
  const start = useSignal(new Date());
  const duration = useSignal(90);
  // 86,400,000 ms is one day, so the end begins 30 days from now.
  const end = useSignal(new Date(Date.now() + 30 * 86_400_000));
  // This and the next three are arrays, even for a single number, because the wheels and the day
  // grid take and return lists.
  const count = useSignal([7]);
  const frequency = useSignal([1, 3]);
  const days = useSignal([15]);
  const week = useSignal([3, 5]);
  const endsByCount = useSignal(false);
  // Called while the rows are built, it returns the function that renders the wheels later. The
  // same helper so serves three signals; `type` must fit the signal that is passed with it.
  const wheels = (type: 'count' | 'frequency' | 'week', values: Signal<number[]>) => () => (
    <CycleTimeSelectTool
      type={type}
      values={values.value}
      onChange={(next) => {
        values.value = next;
      }}
    />
  );
  // The range hangs on `start`: choosing another start moves both limits. It spans 366 days, so a
  // full year fits even when it contains 29 February.
  const calendar = () => (
    <CustomCalendar
      first={start.value}
      last={new Date(start.value.getTime() + 366 * 86_400_000)}
      chosen={end.value}
      onChange={(day) => {
        end.value = day;
      }}
    />
  );
  // Day 15 is both the initial choice and the locked day, so the locked day is part of the
  // selection from the beginning.
  const dayGrid = () => (
    <CalendarSelect
      days={days.value}
      locked={15}
      onChange={(next) => {
        days.value = next;
      }}
    />
  );
  // Makes the two ends of one boolean into a pair of choices. 某日 passes false and 循环次数 passes
  // true; with `endsByCount` false only the first is checked, and pressing the second swaps them.
  // The caller spreads the result and adds the value and editor.
  const option = (title: string, byCount: boolean) => ({
    title,
    checked: endsByCount.value === byCount,
    onPressed: () => {
      endsByCount.value = byCount;
    },
  });
  // A picker that yields null or undefined leaves the start as it is. The fallback is read after
  // the wait, so it is the value at that moment and not the one from when the picker opened.
  const pickStart = async () => {
    start.value = (await showEditTimeSelect(start.value)) ?? start.value;
  };
  // `??` replaces only null and undefined; with `||` a duration of 0 minutes would be taken for no
  // answer.
  const pickDuration = async () => {
    duration.value = (await showTvTimePick(duration.value)) ?? duration.value;
  };
  // Edits the same signal as `pickDuration`, so both duration rows show the same number of minutes
  // whichever is used.
  const below = () => (
    <DatePickOnlyTime
      minutes={duration.value}
      onChange={(minutes) => {
        duration.value = minutes;
      }}
    />
  );
  return (
    <>
      <RowSection
        title="下方展开"
        rows={[
          { title: '开始', value: formatToNormal2(start.value), onPressed: pickStart },
          { title: '时长', value: `${duration.value}分钟`, below },
          { title: '电视上的时长', value: `${duration.value}分钟`, onPressed: pickDuration },
          { title: '时区', rightTitle: '北京' },
        ]}
      />
      <RowSection
        title="结束于"
        rows={[
          { ...option('某日', false), value: formatToNormal4(end.value), below: calendar },
          { ...option('循环次数', true), value: `${count.value}次`, below: wheels('count', count) },
          { title: '频率', value: frequency.value.join(), below: wheels('frequency', frequency) },
          { title: '日期', value: days.value.join(), below: dayGrid },
          { title: '星期', value: week.value.join(), below: wheels('week', week) },
        ]}
      />
    </>
  );
}

/**
 * An index is the year minus 2000: 0 is 2000年, 26 is 2026年, and the last one, 100, is 2100年.
 */
const YEARS = Array.from({ length: 101 }, (_, at) => `${2000 + at}年`);
/**
 * Index 0 is 1月, so an index is one less than the month it stands for.
 */
const MONTHS = Array.from({ length: 12 }, (_, at) => `${at + 1}月`);

/**
 * The signals for the wheels and the pager hold positions counted from 0, not the texts shown.
 * Headings look up or compute the text from them, so they change along with the control.
 */
function WheelsAndPagers() {
  // In seconds, of at most 600. 65 lies between two steps of 10, so the example starts off the
  // grid of steps.
  const playedSeconds = useSignal(65);
  const year = useSignal(26);
  const month = useSignal(0);
  // The pager gets this signal itself, so there is no callback. The heading adds 1: index 4, the
  // last of the five, reads 第 5 页.
  const page = useSignal(0);
  const position = useSignal({ x: 1, y: 1 });
  // Binds a wheel's signal and returns its change handler; `typeof year` also fits `month`, as
  // both hold a number.
  const choose = (wheel: typeof year) => (index: number) => {
    wheel.value = index;
  };
  return (
    <>
      <HeaderTitle>
        {YEARS[year.value]} {MONTHS[month.value]}
      </HeaderTitle>
      <Wheels>
        <Wheel label="年" items={YEARS} index={year.value} onChange={choose(year)} />
        <Wheel label="月" items={MONTHS} index={month.value} onChange={choose(month)} loops />
      </Wheels>
      <HeaderTitle>播放 {durationTransform(playedSeconds.value)}</HeaderTitle>
      <div class={styles.card}>
        <Slider
          label="播放位置"
          value={playedSeconds.value}
          max={600}
          step={10}
          loaded={200}
          text={durationTransform}
          onChange={(seconds) => {
            // The heading and the slider both read this signal, so a single write keeps them in
            // step.
            playedSeconds.value = seconds;
          }}
        />
      </div>
      <HeaderTitle>第 {page.value + 1} 页</HeaderTitle>
      <div class={styles.stage}>
        <Pager label="画廊" count={5} index={page} page={(at) => <p class={styles.sheet}>{at + 1}</p>} />
        <Draggable position={position} toCorners>
          <div class={styles.small}>小窗</div>
        </Draggable>
      </div>
    </>
  );
}

/** All UI components on one page. */
export const Kit = () => (
  <Scope class={styles.page}>
    <TitledPage title="组件" right={<MyOnlyTextButton onClick={notify('保存')}>保存</MyOnlyTextButton>}>
      <div class={styles.columns}>
        <div>
          <Buttons />
          <Overlays />
          <Tabs />
          <Fields />
          <Texts />
        </div>
        <div>
          <Rows />
          <ValueRows />
        </div>
        <div>
          <WheelsAndPagers />
          <Lists />
        </div>
      </div>
    </TitledPage>
  </Scope>
);
