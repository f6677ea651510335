import { useSignal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { MyTextButton } from '../../ui/small/buttons';
import { SimplePageIndicator } from '../../ui/small/SimplePageIndicator';
import { Consent } from './Consent';
import styles from './PreviewPage.module.css';
import startpage1 from './startpage1.svg';
import startpage2 from './startpage2.svg';
import startpage3 from './startpage3.svg';

const SLIDES = [
  { title: '视频会议', subtitle: '随时随地召开会议', picture: startpage1 },
  { title: '共享协助', subtitle: '屏幕文档随时共享', picture: startpage2 },
  { title: '信息分享', subtitle: '文件消息一键分享', picture: startpage3 },
];

/** The introduction at the first start. The privacy terms cover it until the user agrees. */
export default function PreviewPage({ page }: { page: Page<'/firstPreview'> }) {
  const current = useSignal(0);
  const slides = useRef<HTMLDivElement>(null);
  page.onBack = () => {
    methodChannelManager.goToBackground();
    return true;
  };

  const updateCurrent = ({ currentTarget: { scrollLeft, clientWidth } }: { currentTarget: HTMLElement }) => {
    current.value = Math.round(scrollLeft / clientWidth);
  };
  const changeSlide = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const box = slides.current;
    if (!step || !box) return;
    event.preventDefault();
    const next = (current.value + step + SLIDES.length) % SLIDES.length;
    box.scrollTo({ left: next * box.clientWidth, behavior: 'smooth' });
  };

  return (
    <main class={styles.page}>
      <div
        class={styles.slides}
        ref={slides}
        aria-label="介绍"
        role="slider"
        tabIndex={0}
        aria-valuemin={1}
        aria-valuemax={SLIDES.length}
        aria-valuenow={current.value + 1}
        aria-valuetext={SLIDES[current.value]?.title}
        onScroll={updateCurrent}
        onKeyDown={changeSlide}
      >
        {SLIDES.map(({ title, subtitle, picture }) => (
          <section key={title} class={styles.slide}>
            <h1>{title}</h1>
            <p>{subtitle}</p>
            <img src={picture} alt="" />
          </section>
        ))}
      </div>
      <div class={styles.dots} aria-hidden="true">
        <SimplePageIndicator count={SLIDES.length} currentIndex={current.value} />
      </div>
      <MyTextButton class={styles.begin} data-autofocus onClick={() => navigation.open('/login')}>
        立即体验
      </MyTextButton>
      {userDefault.isFirstStart.value && <Consent />}
    </main>
  );
}
