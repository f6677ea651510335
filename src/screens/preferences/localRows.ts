import type { Setting } from '../../core/Setting';
import { userDefault } from '../../core/UserDefault';
import { showNotice } from '../../ui/overlays/notice';

/** A switch for a setting that is stored only on this device. */
const row = (title: string, setting: Setting<boolean>, failure = '操作失败') => ({
  title,
  switchOn: setting.value,
  switchChange: (on: boolean) => {
    if (setting.save(on)) return true;
    setting.value = !on; // not stored, so the previous value is still valid
    void showNotice(failure, 'fail');
    return false;
  },
});

export const localRows = {
  prompt: () => row('成员进入时播放提示音', userDefault.joinMeetPrompt),
  showName: () => row('参会人加入时显示名称', userDefault.joinMeetShowName),
  showNoVideo: () => row('显示非视频参会人', userDefault.showNoVideoMember),
  showMine: () => row('显示本人视图', userDefault.showMineView),
  preview: () => row('使用视频预览', userDefault.videoPreview, '设置失败'),
  showTime: () => row('显示已加会时长', userDefault.showJoinMeetTime),
};
