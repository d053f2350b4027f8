export interface PostOpPlace {
  wardId: string;
  /** "icu", "high_dependency", "general" … */
  wardType: string;
  bedId: string;
}
export const NO_PLACE: PostOpPlace = { wardId: '', wardType: '', bedId: '' };

/** How a booking calls the kind of ward that somebody goes to. */
export function destinationOf(wardType: string): 'icu' | 'hdu' | 'ward' {
  const type = wardType.toLowerCase();
  if (type === 'icu') return 'icu';
  return ['hdu', 'high_dependency'].includes(type) ? 'hdu' : 'ward';
}
