/*
 * Draws a contact as a row in two forms: with a checkbox for choosing several, or as a button for
 * choosing one. Both show the name with the search text highlighted and the number that the view
 * model currently holds for the contact. If there are several numbers, a menu beside the row
 * changes that number in the view model, from which the rows read it again.
 */
import { useComputed } from '@preact/signals';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { showPopMenu } from '../../../ui/overlays/popMenu';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { CheckBox } from '../../../ui/small/CheckBox';
import { MVAvatar } from '../../../ui/small/MVAvatar';
import styles from './ContactRows.module.css';
import type { ContactSelectViewModel } from './ContactSelectViewModel';
import type { ContactSelectModel } from './contactSections';

/** The measures of these rows, for `SectionList`. */
export const CONTACT_ROWS = { rowHeight: 60, lineFrom: 50 };

interface Props {
  model: ContactSelectViewModel;
  contact: ContactSelectModel;
  /** The search text to highlight in the name. */
  mark?: string;
}

function NameAndPhone({ model, contact, mark = '' }: Props) {
  // The number comes from the model and not from the contact, because the user may have picked
  // another one.
  return (
    <span class={styles.texts}>
      <span>
        <MarkedText text={contact.name} mark={mark} each />
      </span>
      <span class={styles.phone}>{model.phoneOf(contact)}</span>
    </span>
  );
}

/** Lets the user choose the number to call, if the contact has several. */
function PhoneChoice({ model, contact }: Props) {
  const { phones } = contact;
  // The menu is attached to the pressed button and marks the number in use at the time it opens.
  const choose = (button: Element) =>
    showPopMenu(
      button,
      phones.map((title) => ({
        title,
        checked: title === model.phoneOf(contact),
        run: () => model.pickPhone(contact, title),
      })),
    );
  // With no number or a single one there is nothing to choose, so the button is left out.
  if (phones.length < 2) return null;
  return <MyOnlyTextButton onClick={(event) => choose(event.currentTarget)}>选择</MyOnlyTextButton>;
}

/** A contact with a checkbox. */
export function ContactMultipleSelectCell(props: Props) {
  const { model, contact } = props;
  // Compares by identity, so the selection has to hold the same contact objects as the list.
  // Computing it per row means that a change elsewhere in the selection redraws this row only if
  // its own answer changes.
  const isSelected = useComputed(() => model.selectedList.value.includes(contact));
  // The number button stands beside the checkbox and not inside it, so picking a number doesn't
  // also toggle the selection.
  return (
    <div class={styles.row}>
      <CheckBox
        class={styles.contact}
        checked={isSelected.value}
        onChange={() => model.changeSelectModel(contact)}
      >
        <NameAndPhone {...props} />
      </CheckBox>
      <PhoneChoice {...props} />
    </div>
  );
}

/** A contact that is chosen by pressing it. */
export const ContactSingleSelectCell = ({ onPress, ...props }: Props & { onPress: () => void }) => (
  <div class={styles.row}>
    <button type="button" class={`${styles.contact} ${styles.single}`} onClick={onPress}>
      <MVAvatar name={props.contact.name} size={44} />
      <NameAndPhone {...props} />
    </button>
    <PhoneChoice {...props} />
  </div>
);
