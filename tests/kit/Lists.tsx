/*
 * Shows the list components with generated data, each example opened from a button. `open` puts a
 * list into a panel through `navigation`, where its component creates its signals, so changes made
 * there are gone when it is opened again. The names, old messages and groups are built once for
 * the module and are replaced in signals, not altered in place. Names double as keys, so they have
 * to be unique within a list.
 */
import { signal, useSignal } from '@preact/signals';
import { History, Users } from 'lucide';
import type { ComponentType } from 'preact';
import { useState } from 'preact/hooks';
import { clock } from '../../src/core/clock';
import { navigation } from '../../src/core/navigation';
import { PagedList } from '../../src/core/PagedList';
import { failed, ok } from '../../src/core/result';
import { SearchInputWidget } from '../../src/ui/fields/SearchInputWidget';
import { ChoicePanel } from '../../src/ui/lists/ChoicePanel';
import { EmptyView } from '../../src/ui/lists/EmptyView';
import { GrowingList } from '../../src/ui/lists/GrowingList';
import { InfoRow } from '../../src/ui/lists/InfoRow';
import { MarkedText } from '../../src/ui/lists/MarkedText';
import { Paged } from '../../src/ui/lists/Paged';
import { PullToRefresh } from '../../src/ui/lists/PullToRefresh';
import { SectionList } from '../../src/ui/lists/SectionList';
import { searchMembers } from '../../src/ui/lists/searchMembers';
import type { Key } from '../../src/ui/lists/sections';
import { showNotice } from '../../src/ui/overlays/notice';
import { Panel } from '../../src/ui/pages/Panel';
import { MyTextButton } from '../../src/ui/small/buttons';
import { HeaderTitle } from '../../src/ui/small/HeaderTitle';
import { Icon } from '../../src/ui/small/Icon';
import { MVAvatar } from '../../src/ui/small/MVAvatar';
import styles from './Lists.module.css';

/** Returns a click handler that shows a notice. */
const notify = (text: string) => () => void showNotice(text);

/**
 * 22 letters, without I, O, U and V, so the index has gaps.
 */
const LETTERS = [...'ABCDEFGHJKLMNPQRSTWXYZ'];
/**
 * Letter, surname and number make each of the 5,060 names unique: number 9 under A is A钱9, since 9
 * % 8 is 1.
 */
const PEOPLE = LETTERS.map((title) => ({
  title,
  items: Array.from({ length: 230 }, (_, at) => `${title}${'赵钱孙李周吴郑王'[at % 8]}${at}`),
}));

/**
 * Filters within each section and then drops sections left without names, so no bare titles
 * remain. Searching A赵8 leaves only section A with A赵8, A赵80 and A赵88. If no section is left, the
 * empty view replaces the list.
 */
function Contacts() {
  const search = useSignal('');
  const sections = PEOPLE.map(({ title, items }) => ({
    title,
    items: items.filter((name) => name.includes(search.value)),
  })).filter(({ items }) => items.length);
  return (
    <>
      <SearchInputWidget text={search} placeholder="搜索联系人" autofocus={false} />
      <div class={styles.list}>
        {sections.length ? (
          <PullToRefresh onRefresh={() => clock.sleep(1000)}>
            <SectionList
              sections={sections}
              keyOf={(name) => name}
              rowHeight={60}
              hasIndexBar
              row={(name) => (
                <button type="button" class={styles.person} onClick={notify(name)}>
                  <MVAvatar name={name.slice(1)} />
                  <MarkedText text={name} mark={search.value} />
                </button>
              )}
            />
          </PullToRefresh>
        ) : (
          <EmptyView icon={Users} text="暂无联系人" btnTitle="重新加载" onPressed={notify('重新加载')} />
        )}
      </div>
    </>
  );
}

/** The first request for every second page fails. */
function PagedHistory() {
  // The initializer runs once per opened panel, so renders keep the same list and the same memory
  // of failed pages.
  const [list] = useState(() => {
    const requested = new Set<number>();
    const pages = new PagedList({
      load: async (page) => {
        await clock.sleep(600);
        // Odd pages succeed at once, even ones when asked again. Page 2 fails, is remembered, and
        // then gives 会议 31 to 会议 60. Page 6 also fails once and then gives no rows. Reloading does
        // not clear `requested`, so a page fails only once per panel.
        if (page % 2 || requested.has(page))
          return ok(page > 5 ? [] : Array.from({ length: 30 }, (_, at) => `会议 ${page * 30 + at - 29}`));
        requested.add(page);
        return failed({ msg: '网络请求出错' });
      },
      rowsOf: (names) => names,
      keyOf: (name) => name,
    });
    // Starts the first load. `reload` is also passed on as a bare function below, so it must work
    // without being called on the list.
    pages.reload();
    return pages;
  });
  return (
    <div class={styles.list}>
      <PullToRefresh onRefresh={list.reload}>
        <Paged list={list} empty={<EmptyView icon={History} text="暂无会议历史" />}>
          <SectionList
            sections={[{ items: list.rows.value }]}
            keyOf={(name) => name}
            rowHeight={60}
            row={(name) => (
              <InfoRow sign={<Icon icon={History} />} note="今天" onPressed={notify(name)}>
                {name}
              </InfoRow>
            )}
          />
        </Paged>
      </PullToRefresh>
    </div>
  );
}

/**
 * `first` shifts the numbers but not the surnames: people(3, 20) gives 赵20, 钱21 and 孙22.
 */
const people = (count: number, first = 0) =>
  Array.from({ length: count }, (_, at) => `${'赵钱孙李周吴郑王'[at % 8]}${first + at}`);
const Person = (name: string) => (
  <button type="button" class={styles.person} onClick={notify(name)}>
    <MVAvatar name={name} />
    {name}
  </button>
);

/**
 * Numbers start at 3 because the waiting room holds 0 to 2; otherwise names would occur twice once
 * those are admitted.
 */
const CROWD = people(5000, 3);

function Members() {
  const waiting = useSignal(people(3));
  const here = useSignal(CROWD);
  // Assigns new arrays, since a signal does not notice a `push` into the one it holds.
  const admit = () => {
    here.value = [...here.value, ...waiting.value];
    waiting.value = [];
  };
  // The target is looked up after the moved name is taken out, because its index may shift. Moving
  // A before C in A, B, C leaves B, C, finds index 1 and gives B, A, C; the old index 2 would put
  // A last. Without a `before`, or with one not in this list, the name goes to the end.
  const move = (name: Key, before: Key | undefined) => {
    const others = here.value.filter((other) => other !== name);
    const at = others.indexOf(before as string);
    others.splice(at < 0 ? others.length : at, 0, String(name));
    here.value = others;
  };
  // Built at every render but left out of the sections when nobody waits, so its title and button
  // disappear after admitting all.
  const waitingRoom = {
    title: '等待室',
    count: `（${waiting.value.length}）`,
    action: { title: '全部准入', run: admit },
    items: waiting.value,
  };
  return (
    <div class={styles.list}>
      <SectionList
        sections={[
          ...(waiting.value.length ? [waitingRoom] : []),
          { title: '会议中', count: `（${here.value.length}）`, items: here.value, onMove: move },
        ]}
        keyOf={(name) => name}
        rowHeight={60}
        canFold
        row={Person}
      />
    </div>
  );
}

interface Message {
  id: number;
  text: string;
  isMine?: boolean;
}
/**
 * Repeats the text one to nine times depending on the id, so that rows differ in height: id 8
 * gives nine, id 9 gives one again.
 */
const messageOf = (id: number, isMine = false): Message => ({
  id,
  text: `第 ${id} 条消息 `.repeat(1 + (id % 9)),
  isMine,
});
const Bubble = ({ text, isMine }: Message) => (
  <p class={`${styles.bubble} ${isMine ? styles.mine : ''}`}>{text}</p>
);

/**
 * Ids run from 0 to 9999, equal to the positions.
 */
const OLD_MESSAGES = Array.from({ length: 10_000 }, (_, id) => messageOf(id));

function Chat() {
  const messages = useSignal(OLD_MESSAGES);
  // The length serves as the next id, 10000 at first. This stays unique only as long as messages
  // are appended and never removed.
  const addMessage = (isMine: boolean) => () => {
    messages.value = [...messages.value, messageOf(messages.value.length, isMine)];
  };
  return (
    <>
      <GrowingList label="聊天" items={messages.value} row={Bubble} isOwn={({ isMine }) => isMine === true} />
      <div class={styles.row}>
        <MyTextButton onClick={addMessage(true)}>发送</MyTextButton>
        <MyTextButton onClick={addMessage(false)}>收到</MyTextButton>
      </div>
    </>
  );
}

const open = (title: string, View: ComponentType) => () =>
  void navigation.show(
    '/list',
    ({ page }) => (
      <Panel page={page} title={title} class={styles.people}>
        <View />
      </Panel>
    ),
    { transition: 'panel', overlay: true },
  );

/**
 * The position among the 200 people becomes the id. `onDone` has to close the page itself.
 */
function addMembers() {
  navigation.show(
    '/choice',
    ({ page }) => (
      <ChoicePanel
        page={page}
        title="添加成员"
        sections={[{ items: people(200).map((title, id) => ({ id, title })) }]}
        several
        confirm="添加"
        onDone={(chosen) => {
          page.close();
          showNotice(chosen.map(({ title }) => title).join('、'));
        }}
      />
    ),
    { transition: 'panel', overlay: true },
  );
}

/**
 * Steps of 20 keep the numbers of the groups apart: 0 to 19, 20 to 39 and 40 to 59.
 */
const GROUPS = signal(
  ['第一组', '第二组', '未分配'].map((title, at) => ({ title, items: people(20, at * 20) })),
);

function search() {
  const page = searchMembers({
    title: '分组',
    sections: GROUPS,
    nameOf: (name) => name,
    keyOf: (name) => name,
    rowHeight: 60,
    canFold: true,
    // Uses `page` only inside the click handler, which runs after `searchMembers` has returned;
    // reading it while rendering could come before it is assigned.
    row: (name, mark) => (
      <button
        type="button"
        class={styles.person}
        onClick={() => {
          page.close();
          showNotice(name);
        }}
      >
        <MVAvatar name={name} />
        <MarkedText text={name} mark={mark} each />
      </button>
    ),
  });
}

export const Lists = () => (
  <>
    <HeaderTitle>列表</HeaderTitle>
    <div class={styles.row}>
      {Object.entries({ 通讯录: Contacts, 历史会议: PagedHistory, 参会人: Members, 聊天: Chat }).map(
        ([title, View]) => (
          <MyTextButton key={title} onClick={open(title, View)}>
            {title}
          </MyTextButton>
        ),
      )}
      <MyTextButton onClick={search}>搜索成员</MyTextButton>
      <MyTextButton onClick={addMembers}>添加成员</MyTextButton>
    </div>
  </>
);
