import { Lock } from 'lucide';
import { type ChatDataModel, MemType } from '../../../api/records/member';
import { Icon } from '../../../ui/small/Icon';
import { clickedEmailAction, clickedTelAction, clickedUrlAction } from '../../textActions';
import styles from './MessageBubble.module.css';
import { type MessagePart, partsOfMessage } from './parts';

const SCHEMES = { email: 'mailto:', url: 'https://', tel: 'tel:' };
const ACTIONS = { email: clickedEmailAction, url: clickedUrlAction, tel: clickedTelAction };

/** A link, e-mail address or phone number. Pressing it opens our menu. The browser's context menu works, too. */
const MessageLink = ({ text, kind }: Required<MessagePart>) => (
  <a
    href={/^https?:/i.test(text) ? text : SCHEMES[kind] + text}
    target="_blank"
    rel="noopener noreferrer"
    onClick={(event) => {
      event.preventDefault();
      ACTIONS[kind](text);
    }}
  >
    {text}
  </a>
);

interface Props {
  message: ChatDataModel;
  isOwn: boolean;
  /** Whether there is a gap above the bubble. */
  hasGap: boolean;
  /** Whether the sender and the receiver are shown. */
  hasTitle: boolean;
}

function Title({ message, isOwn }: Pick<Props, 'message' | 'isOwn'>) {
  const { msg_to_type, receiver, receiver_name, sender_name } = message;
  const isWaitingRoom = msg_to_type === MemType.waiting;
  const everybody = isWaitingRoom ? '等待室' : '所有人';
  // a waiting member doesn't know the host's name
  const privateReceiver = isOwn ? receiver_name || (isWaitingRoom && '主持人') : '我';
  return (
    <div class={styles.title}>
      {receiver && <Icon icon={Lock} size={14} />}
      {!isOwn && <b>{sender_name || '成员'}</b>}
      发送给
      <b>{receiver ? privateReceiver : everybody}</b>
    </div>
  );
}

export function MessageBubble({ message, isOwn, hasGap, hasTitle }: Props) {
  return (
    <div class={`${styles.bubble} ${isOwn ? styles.own : ''} ${hasGap ? styles.gap : ''}`}>
      {hasTitle && <Title message={message} isOwn={isOwn} />}
      <p class={styles.text}>
        {partsOfMessage(message).map(({ text, kind }, at) =>
          kind ? <MessageLink key={at} text={text} kind={kind} /> : text,
        )}
      </p>
    </div>
  );
}
