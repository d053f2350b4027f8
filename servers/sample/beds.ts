import type { Sample } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { type Patient, yearsOf } from './patients';
import { type BedPlace, bedPlaces, wards } from './places';

/** A bed as the server holds it; who lies in it follows from the stays. */
export interface Bed {
  _id: string;
  bedNumber: string;
  bedType: string;
  wardId: string;
  wardName: string;
  status: string;
  roomNumber?: string;
  dailyRate?: number;
  /** What a day cost before, each until the day on which it was changed; the newest last. */
  formerRates?: readonly { rate: number; until: string }[];
  hasOxygen?: boolean;
  hasSuction?: boolean;
  hasMonitor?: boolean;
  hasVentilator?: boolean;
  stream?: string | null;
  patientId?: string | null;
  encounterId?: string | null;
  /** When the last patient left it. */
  departedAt?: string;
  /** After an infectious patient. */
  terminalClean?: boolean;
  /** It was reserved or repaired before anybody had cleaned it. */
  awaitsCleaning?: boolean;
  facilityId: string;
  [more: string]: unknown;
}

/** The wards that somebody of a department may lie in, the first one first. */
const WARDS_OF: Record<string, readonly string[]> = {
  'Internal Medicine': ['MW', 'WW', 'MEN', 'ISO'],
  Surgery: ['SW', 'OW'],
  Paediatrics: ['CW'],
  'Obstetrics & Gynaecology': ['MAT'],
  Emergency: ['OW'],
};
const INTENSIVE: Record<string, readonly string[]> = { critical: ['ICU', 'HDU'], warning: ['HDU'] };

const UNUSED = ['cleaning', 'maintenance', 'reserved', 'blocked', 'patient_departed'];
/** Every sixth bed is in a state in which nobody can lie in it. */
const unusedState = ({ index }: BedPlace): string | undefined =>
  index % 6 === 5 ? UNUSED[Math.floor(index / 6) % UNUSED.length] : undefined;

const bedsOf = (code: string) => bedPlaces.filter(({ ward }) => ward.code === code);
const placeOf = ({ _id: bedId, bedNumber, ward }: BedPlace) => ({
  wardId: ward._id,
  ward: ward.name,
  bedId,
  bedNumber,
});

/** Wards that take somebody, those of the department first. */
const wardsFor = ({ department }: Encounter, patient: Patient): string[] =>
  [...(yearsOf(patient) < 14 ? ['CW'] : []), ...(WARDS_OF[department] ?? []), 'MW', 'SW', 'OW'].filter(
    code => {
      const policy = wards.find(ward => ward.code === code)?.genderPolicy;
      return policy === 'mixed' || policy === `${patient.gender}_only`;
    },
  );

/** Gives one patient after the other a bed that fits. */
export function givesBeds() {
  const free = new Map(
    wards.map(ward => [
      ward.code,
      // Every ward keeps a few beds free, so that there is always somewhere to go.
      bedPlaces.filter(bed => bed.ward === ward && !unusedState(bed) && bed.index % 12 !== 10),
    ]),
  );
  return (stay: Encounter, patient: Patient) => {
    const intensive = INTENSIVE[patient.condition] ?? [];
    const codes = stay.type === 'IPD' ? [...intensive, ...wardsFor(stay, patient)] : ['ED'];
    const code = codes.find(each => free.get(each)?.length);
    const bed = code && free.get(code)?.shift();
    return bed && placeOf(bed);
  };
}

const HOUR = 3_600_000;
const GENERAL = /Medical|Surgical|Orthopaedic/;

/** Where those lay who have gone home: in a ward that fits, in a bed that was nobody else's then. */
export function withFormerBeds(stays: readonly Encounter[], patients: readonly Patient[]): Encounter[] {
  const people = new Map(patients.map(each => [each._id, each]));
  const taken = new Map<string, Encounter[]>();
  const take = (bedId: string, stay: Encounter) => taken.set(bedId, [...(taken.get(bedId) ?? []), stay]);
  for (const stay of stays) if (stay.bedId) take(stay.bedId, stay);
  const isFree = (bed: BedPlace, { startedAt, endedAt = '~' }: Encounter) =>
    (taken.get(bed._id) ?? []).every(
      other => other.startedAt >= endedAt || (other.endedAt ?? '~') <= startedAt,
    );
  const now = Date.now();
  let here = 0;
  /** Some of those who are here since days began in another ward. */
  const moved = (stay: Encounter): Encounter => {
    const at = new Date(Date.parse(stay.startedAt) + (26 + (here % 5) * 3) * HOUR).toISOString();
    const isLong = now - Date.parse(at) > 12 * HOUR;
    if (stay.type !== 'IPD' || !isLong || !GENERAL.test(stay.ward ?? '') || here++ % 6 !== 2) return stay;
    const fitting = wardsFor(stay, people.get(stay.patientId)!);
    const first = fitting
      .flatMap(code => bedsOf(code))
      .find(bed => bed.ward._id !== stay.wardId && isFree(bed, { ...stay, endedAt: at }));
    if (!first) return stay;
    take(first._id, { ...stay, endedAt: at });
    const { bedId, bedNumber, ward: wardName } = placeOf(first);
    const times = { allocatedAt: stay.startedAt, releasedAt: at };
    const former = { id: `${stay._id} ${bedId}`, bedId, bedNumber, wardName, ...times };
    return { ...stay, bedSince: at, formerBeds: [{ ...former, transferredToBedId: stay.bedId }] };
  };
  return stays.map(stay => {
    if (stay.bedId && stay.status === 'active') return moved(stay);
    if (stay.type !== 'IPD' || stay.bedId || stay.facilityId !== harbour._id) return stay;
    const known = wards.find(({ _id }) => _id === stay.wardId);
    const fitting = known ? [known.code] : wardsFor(stay, people.get(stay.patientId)!);
    const bed = fitting.flatMap(code => bedsOf(code)).find(each => isFree(each, stay));
    if (!bed) return stay;
    take(bed._id, stay);
    return { ...stay, ...placeOf(bed), bedDaysBilled: true };
  });
}

const STREAMS = ['triage', 'ucc_outside', 'ucc_inside', 'resuscitation_bay', 'acute_bay', 'sub_acute_bay'];
const BED_TYPES: Record<string, string> = {
  icu: 'icu',
  hdu: 'icu',
  nicu: 'incubator',
  isolation: 'isolation',
  pediatric: 'pediatric',
  maternity: 'maternity',
};
const RATES: Record<string, number> = { icu: 900, hdu: 600, nicu: 700, isolation: 250, emergency: 0 };

export function beds(sample: Sample): Bed[] {
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.status === 'active' && each.bedId);
  const byBed = new Map(stays.map(stay => [stay.bedId, stay]));
  const dice = sample.dice('beds');
  return bedPlaces.map(bed => {
    const { ward, index } = bed;
    const stay = byBed.get(bed._id);
    const isIntensive = ['icu', 'hdu', 'nicu'].includes(ward.type);
    const unused = unusedState(bed);
    const isLeft = unused === 'cleaning' || unused === 'patient_departed';
    const status = stay ? (dice.chance(0.06) ? 'pending_discharge' : 'occupied') : (unused ?? 'available');
    return {
      _id: bed._id,
      id: bed._id,
      bedNumber: bed.bedNumber,
      bedType: BED_TYPES[ward.type] ?? (index % 10 === 0 ? 'private' : 'standard'),
      wardId: ward._id,
      wardName: ward.name,
      type: ward.type,
      status,
      roomNumber: String(100 * Number(ward.floor.replace(/\D/g, '') || 0) + Math.floor(index / 4) + 1),
      dailyRate: RATES[ward.type] ?? (index % 10 === 0 ? 200 : 120),
      hasOxygen: isIntensive || index % 2 === 0,
      hasSuction: isIntensive || index % 4 === 0,
      hasMonitor: isIntensive || index % 8 === 0,
      hasVentilator: ward.type === 'icu',
      ...(ward.type === 'emergency' && { stream: STREAMS[index % STREAMS.length] }),
      patientId: stay?.patientId,
      encounterId: stay?._id,
      ...(isLeft && {
        departedAt: new Date(Date.now() - dice.int(2, 95) * 60_000).toISOString(),
        terminalClean: ward.type === 'isolation' || dice.chance(0.2),
      }),
      facilityId: harbour._id,
      createdAt: '2023-02-01T00:00:00.000Z',
    };
  });
}
