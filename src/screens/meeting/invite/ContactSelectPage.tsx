/*
 * Shows the address book in one of two modes: calling several contacts into the meeting, or
 * returning a single contact with its number. Both modes create a `ContactSelectViewModel` bound
 * to the page's signal and share `AddressBook`, which loads the contacts and offers the search.
 * They differ in the row they pass in and in the bar, which exists only for inviting. The search
 * draws the same rows with the same model, so a choice made there counts in the list as well.
 */
import { Menu, Search, UserRoundX } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useCallback, useEffect, useState } from 'preact/hooks';
import { navigation, type Page } from '../../../core/navigation';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { SectionList } from '../../../ui/lists/SectionList';
import { searchMembers } from '../../../ui/lists/searchMembers';
import { showNotice } from '../../../ui/overlays/notice';
import { Panel } from '../../../ui/pages/Panel';
import { CancelButton, MyOnlyIconButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { request } from '../../request';
import { inMeeting } from '../inMeeting';
import { MemberListFrame } from '../members/MemberListFrame';
import { CONTACT_ROWS, ContactMultipleSelectCell, ContactSingleSelectCell } from './ContactRows';
import { ContactSelectViewModel } from './ContactSelectViewModel';
import type { ContactSelectModel } from './contactSections';

/**
 * Used by the list and the search, so a contact has the same key and row height in both.
 */
const list = { ...CONTACT_ROWS, keyOf: ({ id }: ContactSelectModel) => id };

/**
 * Takes the whole frame because it needs the page, the model and the row of the current mode. The
 * page's signal is passed as the search's owner.
 */
function search({ page, model, row }: FrameProps) {
  searchMembers({
    ...list,
    title: '个人通讯录添加',
    placeholder: '输入成员名称',
    emptyText: '暂无符合要求的搜索结果',
    sections: model.sections,
    nameOf: ({ name }) => name,
    row,
    owner: page.signal,
  });
}

interface BarProps {
  model: ContactSelectViewModel;
  invite: () => void;
}

function ChosenBar({ model, invite }: BarProps) {
  // With nobody selected, both the list of chosen people and the invitation are disabled, so an
  // empty invitation can't be started from here.
  const count = model.selectedList.value.length;
  return (
    <>
      <MyOnlyIconButton
        icon={Menu}
        size={24}
        label="已选的人"
        disabled={!count}
        onClick={() => void navigation.open('/selectedContact', { model })}
      />
      <span>已选{count}人</span>
      <MyOnlyTextButton disabled={!count} onClick={invite}>
        邀请
      </MyOnlyTextButton>
    </>
  );
}

interface FrameProps extends Pick<BarProps, 'model'> {
  page: Page<'/contactSelect'>;
  /** Draws a contact. In the search, `mark` is the search text. */
  row: (contact: ContactSelectModel, mark?: string) => ComponentChildren;
  /** The bar below the list. */
  bar?: ComponentChildren;
}

function AddressBook(frame: FrameProps) {
  const { page, model, row, bar } = frame;
  // `void` drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void model.dataHandle(), [model]);
  // The empty view needs a list that is present and has length 0. While `contactList` is still
  // undefined neither the list nor the empty view is drawn, so '无内容' doesn't flash up during
  // loading.
  return (
    <Panel
      page={page}
      title="通讯录邀请"
      showDivider={false}
      leading={<CancelButton onClick={() => page.close()} />}
      actions={<MyOnlyIconButton icon={Search} size={24} label="搜索" onClick={() => search(frame)} />}
    >
      <MemberListFrame bar={bar}>
        {model.sections.value.length > 0 && (
          <SectionList {...list} sections={model.sections.value} headerHeight={28} row={row} hasIndexBar />
        )}
        {model.contactList.value?.length === 0 && <EmptyView icon={UserRoundX} text="无内容" />}
      </MemberListFrame>
    </Panel>
  );
}

/** Calls the selected contacts by phone. */
const ContactInvite = inMeeting<'/contactSelect'>(({ page, meeting }) => {
  const [model] = useState(() => new ContactSelectViewModel(page.signal));
  // Created once, so renders don't replace the handler. It reads `model.invitees` when it is
  // called, so the request has the selection and numbers of that moment.
  const [invite] = useState(() =>
    request(
      page,
      () => meeting.invitations.invite5GVolte(model.invitees),
      () => {
        // Runs after success; the page then closes, and with it the selection is gone.
        void showNotice('邀请成功', 'complete');
        page.close();
      },
    ),
  );
  // Kept stable for the list. The search calls it with the search text as `mark`, the list without
  // one.
  const row = useCallback(
    (contact: ContactSelectModel, mark?: string) => (
      <ContactMultipleSelectCell model={model} contact={contact} mark={mark} />
    ),
    [model],
  );
  return (
    <AddressBook page={page} model={model} row={row} bar={<ChosenBar model={model} invite={invite} />} />
  );
});

/** Returns one contact to the host app. */
function ContactChoice({ page }: { page: Page<'/contactSelect'> }) {
  // This mode isn't wrapped in `inMeeting`, so it also works while no meeting is running.
  const [model] = useState(() => new ContactSelectViewModel(page.signal));
  // Pressing a row closes the page at once with the name and the number currently picked, so a
  // different number has to be chosen before the row is pressed.
  const row = useCallback(
    (contact: ContactSelectModel, mark?: string) => (
      <ContactSingleSelectCell
        model={model}
        contact={contact}
        mark={mark}
        onPress={() => page.close({ name: contact.name, phone: model.phoneOf(contact) })}
      />
    ),
    [model, page],
  );
  return <AddressBook page={page} model={model} row={row} />;
}

/**
 * Without arguments, or without `single`, the page invites to the meeting, and `inMeeting` closes
 * it if there is none.
 */
export default ({ page }: { page: Page<'/contactSelect'> }) =>
  page.args?.single ? <ContactChoice page={page} /> : <ContactInvite page={page} />;
