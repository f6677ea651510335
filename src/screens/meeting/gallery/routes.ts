import { route } from '../../../core/navigation';
import { fromHost, type GalleryLayout, toHost } from './galleryLayout';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingLayout': { args: Partial<GalleryLayout> | undefined; result: GalleryLayout };
  }
}

export default [
  route('/MeetingLayout', () => import('./MeetingLayoutContent'), {
    transition: 'panel',
    overlay: true,
    fromHost,
    toHost,
  }),
];
