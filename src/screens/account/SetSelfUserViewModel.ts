import { signal } from '@preact/signals';
import { updateUserInfo } from '../../api/account';
import type { LoginDataModel } from '../../api/records/account';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { showActionSheet } from '../../ui/overlays/actionSheet';
import { topPageSignal } from '../../ui/overlays/Layers';
import { showNotice } from '../../ui/overlays/notice';
import { keepChanges } from '../drafts';
import { request } from '../request';

const infos = {
  username: { title: '昵称', hintText: '请输入昵称', maxL: 20, stored: userDefault.userName },
  uemail: {
    title: '邮箱',
    hintText: '请输入邮箱',
    maxL: 200,
    inputType: 'email',
    stored: userDefault.userEmail,
  },
  company: { title: '公司', hintText: '请输入公司名称', maxL: 20, stored: userDefault.userCompany },
  department: { title: '部门', hintText: '请输入部门名称', maxL: 20, stored: userDefault.userDepartment },
  mnumber: {
    title: '工号',
    hintText: '请输入工号',
    maxL: 20,
    inputType: 'numeric',
    stored: userDefault.workNumber,
  },
  depposition: { title: '职务', hintText: '请输入职务', maxL: 200, stored: userDefault.userDepposition },
} as const;

export type InfoType = keyof typeof infos;

/** The user's profile. All changes are saved together. */
export class SetSelfUserViewModel {
  readonly #edits = signal<LoginDataModel>({});
  readonly #save;

  constructor(private page: Page<'/SetSelfInfo'>) {
    keepChanges(page, 'profile', [this.#edits]);
    this.#save = request(
      page,
      () => updateUserInfo(this.#edits.value),
      // on a slow network, the user may be editing another field meanwhile
      () => topPageSignal() === page.signal && page.close(),
    );
  }

  info(type: InfoType) {
    const { title, stored } = infos[type];
    const value = this.#edits.value[type] ?? stored.value ?? '';
    return { title, value, edit: () => this.#gotoSetPage(type, value) };
  }

  get gender() {
    const gender = this.#edits.value.gender ?? userDefault.userGender.value;
    return gender && (gender === '1' ? '男' : '女');
  }

  selectUserGenderClick = () =>
    showActionSheet('选择操作', [
      { title: '男', run: () => this.#change({ gender: '1' }) },
      { title: '女', run: () => this.#change({ gender: '2' }) },
    ]);

  readonly hasChanges = () => Object.keys(this.#edits.value).length > 0;

  completeClick = () => {
    if (this.hasChanges()) this.#save();
    else this.page.close();
  };

  async #gotoSetPage(type: InfoType, defaultStr: string) {
    const { stored, ...field } = infos[type];
    const text = await navigation.open('/SetOneInfo', { ...field, defaultStr });
    if (text === undefined || text === defaultStr) return;
    if (type === 'username' && !text.trim()) showNotice('昵称不能为空');
    else this.#change({ [type]: text });
  }

  #change(edit: LoginDataModel) {
    this.#edits.value = { ...this.#edits.value, ...edit };
  }
}
