import type { Member } from '../Member';

export interface GalleryWishes {
  showMineView: boolean;
  showNoVideoMember: boolean;
}

/** Who has a tile in the gallery. With all cameras off everybody has one. */
export function galleryMembers<M extends Pick<Member, 'isSelf' | 'video_status'>>(
  members: readonly M[],
  { showMineView, showNoVideoMember }: GalleryWishes,
): readonly M[] {
  if (showMineView && showNoVideoMember) return members;
  if (!members.some((member) => member.video_status === 1)) return members;
  return members.filter(
    (member) => (showMineView || !member.isSelf) && (showNoVideoMember || member.video_status === 1),
  );
}
