import type { Member } from '../Member';

export interface GalleryWishes {
  showMineView: boolean;
  showNoVideoMember: boolean;
}

/** Who has a tile in the gallery. With all cameras off everybody has one. */
export function galleryMembers<M extends Pick<Member, 'isSelf' | 'isCameraOpen'>>(
  members: readonly M[],
  { showMineView, showNoVideoMember }: GalleryWishes,
): readonly M[] {
  if (showMineView && showNoVideoMember) return members;
  if (!members.some(({ isCameraOpen }) => isCameraOpen)) return members;
  return members.filter(
    (member) => (showMineView || !member.isSelf) && (showNoVideoMember || member.isCameraOpen),
  );
}
