import { Bell, BellOff } from 'lucide';
import { userDefault } from '../../../core/UserDefault';
import { showAlert } from '../../../ui/overlays/alerts';
import { MyOnlyIconButton } from '../../../ui/small/buttons';

const QUESTIONS = {
  on: { title: '关闭通知', content: '关闭后,你将不会在会议中再看到\n任何聊天通知', confirm: '关闭' },
  off: { title: '打开通知', content: '打开后,你可以在会议中再看到\n聊天预览通知', confirm: '打开' },
};

/** Turns the notices of new messages in the room on and off. */
export function NoticeBell() {
  const { showChatPrompt } = userDefault;
  const isOn = showChatPrompt.value;
  const toggle = async () => {
    if (await showAlert({ ...QUESTIONS[isOn ? 'on' : 'off'], cancel: '取消' })) showChatPrompt.value = !isOn;
  };
  return (
    <MyOnlyIconButton
      icon={isOn ? Bell : BellOff}
      size={22}
      label="聊天通知"
      aria-pressed={isOn}
      onClick={toggle}
    />
  );
}
