import type { Encounter } from '../sample/encounters';
import type { FormerBed } from './beds';

interface WardTime {
  /** Empty as long as somebody waits for a bed. */
  ward: string;
  since: string;
}

/** The wards of a stay, one after another, as its beds tell: what somebody asked for says nothing of where they lay. */
export function wardsOfStay(stay: Encounter): [WardTime, ...WardTime[]] {
  const former = (stay.formerBeds as FormerBed[] | undefined) ?? [];
  const present = stay.ward ?? (stay.status === 'active' ? '' : former.at(-1)?.wardName) ?? '';
  const wards = [...former.map(({ wardName }) => wardName), present].map((ward, at) => ({
    ward,
    since: former[at - 1]?.releasedAt ?? stay.startedAt,
  }));
  return wards.filter(({ ward }, at) => at === 0 || ward !== wards[at - 1]!.ward) as [
    WardTime,
    ...WardTime[],
  ];
}

/** Where somebody lay at a moment of their stay. */
export const wardAt = (stay: Encounter, moment: string): string => {
  const wards = wardsOfStay(stay);
  return (wards.findLast(({ since }) => since < moment) ?? wards[0]).ward;
};

/** Each way from one ward to another; who comes and who goes home moves to none. */
export const movesOf = (stay: Encounter): { from: string; to: string; at: string }[] =>
  wardsOfStay(stay).flatMap(({ ward, since }, at, wards) =>
    at === 0 ? [] : { from: wards[at - 1]!.ward, to: ward, at: since },
  );
