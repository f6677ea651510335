import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { PhotoPageViewModel } from './PhotoPageViewModel';

export default function SelectPhotoAlbums({ page }: { page: Page<'/SelectPhotoAlbums'> }) {
  const [choice] = useState(() => PhotoPageViewModel.of(page));
  const count = choice.photos.value.length;
  const openAlbum = async () => {
    const pictures = await navigation.open('/SelectPhoto', choice);
    if (pictures) page.close(pictures);
    else choice.chosen.value = [];
  };
  return (
    <TitledPage
      title="相册"
      back={false}
      right={<MyOnlyTextButton onClick={() => page.close()}>取消</MyOnlyTextButton>}
    >
      <RowSection
        rows={[
          { title: '从设备中选择', onPressed: choice.addFromDevice },
          count > 0 && { title: '所选照片', rightTitle: `${count}张`, onPressed: openAlbum },
        ]}
      />
    </TitledPage>
  );
}
