import type { Member } from '../Member';

export interface GalleryPreferences {
  showMineView: boolean;
  showNoVideoMember: boolean;
}

/** The members who have a tile in the gallery. If all cameras are off, everyone has one. */
export function galleryMembers<M extends Pick<Member, 'isSelf' | 'isCameraOpen'>>(
  members: readonly M[],
  { showMineView, showNoVideoMember }: GalleryPreferences,
): readonly M[] {
  if (showMineView && showNoVideoMember) return members;
  if (!members.some(({ isCameraOpen }) => isCameraOpen)) return members;
  return members.filter(
    (member) => (showMineView || !member.isSelf) && (showNoVideoMember || member.isCameraOpen),
  );
}
