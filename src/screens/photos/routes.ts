import { route } from '../../core/navigation';
import type { PhotoPageViewModel, Picture } from './PhotoPageViewModel';

interface Choice {
  args: PhotoPageViewModel | { pictures?: Picture[] } | undefined;
  result: Picture[];
}

declare module '../../core/navigation' {
  interface Routes {
    '/SelectPhotoAlbums': Choice;
    '/SelectPhoto': Choice;
    '/PicturePreview': Choice;
  }
}

/** Opened by the host, which gets the chosen pictures. */
export default [
  route('/SelectPhotoAlbums', () => import('./SelectPhotoAlbums'), { transition: 'up' }),
  route('/SelectPhoto', () => import('./SelectPhoto')),
  route('/PicturePreview', () => import('./PicturePreview')),
];
