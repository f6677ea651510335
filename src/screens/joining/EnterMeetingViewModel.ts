import { computed, signal } from '@preact/signals';
import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { joinByNumber } from './waysToJoin';

const MIN_DIGITS = 8;

export class EnterMeetingViewModel {
  /** The meeting number, only digits. */
  readonly confid = signal('');
  readonly screenName = signal(userDefault.userName.value ?? '');
  readonly isCanTouchJoin = computed(
    () => this.confid.value.length >= MIN_DIGITS && this.screenName.value.trim() !== '',
  );

  constructor(private readonly abortSignal: AbortSignal) {}

  readonly join = () => {
    const participant = { confid: this.confid.value, username: this.screenName.value };
    if (this.isCanTouchJoin.value) void joinByNumber(participant, this.abortSignal);
  };

  readonly showHistory = async () => {
    const chosen = await navigation.open('/MeetingJoinHistory');
    if (typeof chosen === 'string') this.confid.value = chosen.replace(/\D/g, '');
  };
}
