import { useState } from 'preact/hooks';
import { userDefault } from '../../core/UserDefault';
import { exitApp } from '../../platform/exit';
import { Alert } from '../../ui/overlays/Alert';
import { PrivacyPolicy } from '../login/privacyPolicy';
import { startServices } from './startUp';

/** Asks the user to agree to the privacy terms. Declining them twice exits the application. */
export function Consent() {
  const [refused, setRefused] = useState(false);

  const agree = () => {
    userDefault.isFirstStart.value = false;
    void startServices();
  };
  const buttons = refused
    ? [
        { text: '不同意并退出', press: exitApp, color: 'var(--kredText)' },
        { text: '同意并继续', press: agree, main: true, color: 'var(--kredText)' },
      ]
    : [
        { text: '拒绝', press: () => setRefused(true), color: 'var(--kredText)' },
        { text: '同意', press: agree, main: true, color: 'var(--kredText)' },
      ];

  const terms = refused ? (
    <>
      同意
      <PrivacyPolicy />
      Tarsel云会议才能为您提供服务。
    </>
  ) : (
    <>
      请您务必审慎阅读、充分理解"隐私政策"各条款，包括但不限于：为了向您提供即时通讯、内容分享等服务，我们需要收集您的设备信息、设备序列号、操作日志等个人信息。您可阅读
      <PrivacyPolicy />
      了解详细信息。如您同意，请点击"同意"开始接受我们的服务。
    </>
  );
  return <Alert key={String(refused)} title="隐私政策" content={terms} buttons={buttons} />;
}
