import type { Openings } from '../../../tests/support/openings';

const pictures = ['甲', '乙', '丙', '丁', '戊', '己', '庚'].map((name) => ({
  name,
  url: 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>',
}));

export default {
  '/SelectPhotoAlbums': { args: { pictures } },
  '/SelectPhoto': { args: { pictures } },
  '/PicturePreview': { args: { pictures } },
} satisfies Openings;
