import type { Meeting } from '../../../meeting/Meeting';
import { showTextAlert } from '../../../ui/overlays/textAlert';

/** Asks for an optional reason and raises the user's hand. Returns whether that succeeded. */
export async function raiseHand({ operations, signal }: Meeting, abortSignal = signal): Promise<boolean> {
  const question = {
    title: '举手',
    content: '您可以选择输入举手的理由\n(非必填)',
    hintText: '10个文字以内',
    maxL: 10,
    allowEmpty: true,
    confirm: '举手',
  };
  const reason = await showTextAlert(question, abortSignal);
  return reason !== undefined && (await operations.memberHandleUp(true, reason)).ok;
}
