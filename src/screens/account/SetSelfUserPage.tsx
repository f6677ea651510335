import { useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { HeaderTitle } from '../../ui/small/HeaderTitle';
import { confirmDiscard } from '../confirmDiscard';
import { OwnAvatar } from './OwnAvatar';
import styles from './SetSelfUserPage.module.css';
import { type InfoType, SetSelfUserViewModel } from './SetSelfUserViewModel';

const OPTIONAL: InfoType[] = ['uemail', 'company', 'department', 'mnumber', 'depposition'];
const NOT_SET = '未填写';

export default function SetSelfUserPage({ page }: { page: Page<'/SetSelfInfo'> }) {
  const [vm] = useState(() => new SetSelfUserViewModel(page));
  useState(() => confirmDiscard(page, vm.hasChanges));
  const row = (type: InfoType, whenEmpty = '') => {
    const { title, value, edit } = vm.info(type);
    return { title, rightTitle: value || whenEmpty, onPressed: edit };
  };
  return (
    <TitledPage title="个人信息" right={<MyOnlyTextButton onClick={vm.completeClick}>完成</MyOnlyTextButton>}>
      <HeaderTitle>头像</HeaderTitle>
      <div class={styles.avatar}>
        <OwnAvatar size={60} />
      </div>
      <RowSection
        title="基础信息"
        rows={[row('username'), { title: '账号', rightTitle: userDefault.userTel.value }]}
      />
      <RowSection
        title="选填"
        rows={[
          ...OPTIONAL.map((type) => row(type, NOT_SET)),
          { title: '性别', rightTitle: vm.gender || NOT_SET, onPressed: vm.selectUserGenderClick },
        ]}
      />
    </TitledPage>
  );
}
