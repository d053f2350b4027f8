import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** A bed that somebody can be given. */
export interface BedOption {
  id: string;
  /** As it hangs over the bed. */
  number: string;
  ward?: string;
  room?: string;
  /** What kind it is, unless it is an ordinary one: "icu". */
  type?: string;
  /** What stands at it: "O₂", "Monitor". */
  equipment?: readonly string[];
  /** How many of the patient's needs it meets. */
  meets?: number;
}

const EQUIPMENT: readonly [field: RegExp, tag: string][] = [
  [/oxygen/i, 'O₂'],
  [/suction/i, 'Suct'],
  [/monitor/i, 'Mon'],
  [/ventilator/i, 'Vent'],
];

const nameOf = (value: unknown) => asText(isRecord(value) ? firstOf(value.name, value.wardName) : value);

/** A bed of any server's list; what stands at it is read from its flags. */
export function bedOptionOf(bed: Fields): BedOption {
  const number = asText(firstOf(bed.bedNumber, bed.number, bed.name));
  const type = asText(bed.bedType).toLowerCase();
  return {
    id: idOf(bed) || number,
    number: number || 'Bed',
    ward: nameOf(firstOf(bed.wardName, bed.ward)) || undefined,
    room: asText(firstOf(bed.roomNumber, bed.room)) || undefined,
    type: type && type !== 'standard' ? type : undefined,
    equipment: EQUIPMENT.filter(([field]) =>
      Object.entries(bed).some(([name, value]) => field.test(name) && value === true),
    ).map(([, tag]) => tag),
  };
}

/** "MW-04 · Medical Ward" */
export const bedLabel = ({ number, ward }: BedOption): string => [number, ward].filter(Boolean).join(' · ');

/** The beds that fit what was typed, and how many there are in all. */
export function findBeds(beds: readonly BedOption[], search: string, most = 200) {
  const word = search.trim().toLowerCase();
  const found = beds.filter(bed => bedLabel(bed).toLowerCase().includes(word));
  return { shown: found.slice(0, most), count: found.length };
}

/** Those that meet most come first; equal ones keep their order. */
export const bestFirst = (beds: readonly BedOption[]): BedOption[] =>
  beds.toSorted((a, b) => (b.meets ?? 0) - (a.meets ?? 0));
