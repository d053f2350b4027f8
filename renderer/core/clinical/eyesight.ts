/** Visual acuities, the best first: of the chart, then counted fingers, a moving hand, light, and none. */
export const ACUITIES = [
  ...['6/6', '6/9', '6/12', '6/18', '6/24', '6/36', '6/60', '3/60', '1/60'],
  ...['CF', 'HM', 'PL', 'NPL'],
];

/** The worst acuity of each category of the WHO. */
const WORST: readonly [impairment: string, acuity: string][] = [
  ['none', '6/12'],
  ['mild', '6/18'],
  ['moderate', '6/60'],
  ['severe', '3/60'],
  ['blindness', 'NPL'],
];

/** How far sight is impaired, by the better eye; nothing where only the worse one was tested, or none. */
export function impairmentOf(eyes: readonly unknown[]): string | undefined {
  const ranks = eyes.map(each => ACUITIES.indexOf(String(each)));
  const tested = ranks.filter(rank => rank >= 0);
  if (tested.length === 0) return undefined;
  const better = Math.min(...tested);
  const found = WORST.find(([, acuity]) => better <= ACUITIES.indexOf(acuity))?.[0];
  // The eye that nobody has tested may see well.
  return tested.length < eyes.length && found !== 'none' ? undefined : found;
}
