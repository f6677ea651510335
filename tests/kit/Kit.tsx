import { useSignal } from '@preact/signals';
import { Check, Copy, Plus, Search } from 'lucide';
import { clock } from '../../src/core/clock';
import { showActionSheet } from '../../src/ui/actionSheet';
import { showAlert } from '../../src/ui/alerts';
import { whileBusy } from '../../src/ui/busy';
import {
  ImageButton,
  MyOnlyIconButton,
  MyOnlyTextButton,
  MyOutlinedButton,
  MyTextButton,
} from '../../src/ui/buttons';
import { HeaderTitle } from '../../src/ui/HeaderTitle';
import { Icon } from '../../src/ui/Icon';
import { showNotice } from '../../src/ui/notice';
import { showPopMenu } from '../../src/ui/popMenu';
import { Scope } from '../../src/ui/Scope';
import { SegmentBar } from '../../src/ui/SegmentBar';
import { SimplePageIndicator } from '../../src/ui/SimplePageIndicator';
import styles from './Kit.module.css';

const say = (text: string) => () => void showNotice(text);

function Buttons() {
  return (
    <>
      <HeaderTitle>按钮</HeaderTitle>
      <div class={styles.row}>
        <MyTextButton onClick={say('登录')}>登录</MyTextButton>
        <MyTextButton disabled>登录</MyTextButton>
        <MyOnlyTextButton onClick={say('保存')}>保存</MyOnlyTextButton>
        <MyOutlinedButton onClick={say('取消')}>取消</MyOutlinedButton>
        <MyOnlyIconButton icon={Search} label="搜索" onClick={say('搜索')} />
        <ImageButton image={<Icon icon={Copy} />} text="复制" onClick={say('复制')} />
      </div>
    </>
  );
}

function Above() {
  const ask = async () => {
    const answer = await showAlert({
      title: '有人正在共享',
      content: '继续共享将结束对方的共享',
      confirm: '继续共享',
      cancel: '取消',
    });
    showNotice(`答案 ${answer}`, answer ? 'complete' : 'fail');
  };
  const sheet = () =>
    showActionSheet('更换头像', [
      { title: '拍照', run: say('拍照') },
      { title: '从相册选择', run: say('从相册选择') },
    ]);
  const menu = (event: MouseEvent) =>
    showPopMenu(
      event.currentTarget as Element,
      [
        { title: '按时间排序', run: say('按时间排序'), rightIcon: Check },
        { title: '按名称排序', run: say('按名称排序') },
        { title: '预约会议', run: say('预约会议'), leftIcon: Plus },
      ],
      { header: '排序' },
    );
  return (
    <>
      <HeaderTitle>页面之上</HeaderTitle>
      <div class={styles.row}>
        <MyTextButton onClick={() => showNotice('操作失败', 'fail')}>通知</MyTextButton>
        <MyTextButton onClick={() => whileBusy(clock.sleep(2000), '加载中...')}>等待</MyTextButton>
        <MyTextButton onClick={ask}>提示</MyTextButton>
        <MyTextButton onClick={sheet}>操作表</MyTextButton>
        <MyTextButton onClick={menu}>菜单</MyTextButton>
      </div>
    </>
  );
}

function Small() {
  const tab = useSignal(0);
  return (
    <>
      <HeaderTitle>标签</HeaderTitle>
      <div class={styles.row}>
        <SegmentBar
          items={['参会人', '等候室']}
          selectedIndex={tab.value}
          onSelect={(index) => {
            tab.value = index;
          }}
          itemWidth={100}
        />
        <SimplePageIndicator count={3} currentIndex={tab.value} />
      </div>
    </>
  );
}

export const Kit = () => (
  <Scope class={styles.page}>
    <Buttons />
    <Above />
    <Small />
  </Scope>
);
