import { route } from '../../core/navigation';
import type { PhotoPageViewModel, Picture } from './PhotoPageViewModel';

interface PhotoRoute {
  args: PhotoPageViewModel | { pictures?: Picture[] } | undefined;
  result: Picture[];
}

declare module '../../core/navigation' {
  interface Routes {
    '/SelectPhotoAlbums': PhotoRoute;
    '/SelectPhoto': PhotoRoute;
    '/PicturePreview': PhotoRoute;
  }
}

/** The host app opens these pages, and gets the selected photos. */
export default [
  route('/SelectPhotoAlbums', () => import('./SelectPhotoAlbums'), { transition: 'up' }),
  route('/SelectPhoto', () => import('./SelectPhoto')),
  route('/PicturePreview', () => import('./PicturePreview')),
];
