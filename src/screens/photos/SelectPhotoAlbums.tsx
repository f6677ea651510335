import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { PhotoPageViewModel } from './PhotoPageViewModel';

export default function SelectPhotoAlbums({ page }: { page: Page<'/SelectPhotoAlbums'> }) {
  const [model] = useState(() => PhotoPageViewModel.of(page));
  const count = model.photos.value.length;
  const openAlbum = async () => {
    const pictures = await navigation.open('/SelectPhoto', model);
    if (pictures) page.close(pictures);
    else model.selected.value = [];
  };
  return (
    <TitledPage
      title="相册"
      back={false}
      right={<MyOnlyTextButton onClick={() => page.close()}>取消</MyOnlyTextButton>}
    >
      <RowSection
        rows={[
          { title: '从设备中选择', onPressed: model.addFromDevice },
          count > 0 && { title: '所选照片', rightTitle: `${count}张`, onPressed: openAlbum },
        ]}
      />
    </TitledPage>
  );
}
