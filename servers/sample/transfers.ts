/*
 * Builds sample transfer and admission rows out of the encounters and patients that the sample
 * already holds. Active stays are split into ward inpatients and outpatients, and a few of them
 * are picked for pending requests. Former beds supply the settled moves, and a later slice of
 * inpatients supplies the refusals. Both lists pass through one helper, which fills in what the
 * stay itself tells and lets the caller's fields override it.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { FormerBed } from '../shared/beds';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { type Patient, yearsOf } from './patients';
import { wards } from './places';

/** Moves and admissions that doctors asked for and nobody has decided about, and those of the last days. */
export function transfers(sample: Sample): object[] {
  const dice = sample.dice('transfers');
  const stays = sample.rows<Encounter>('ehr/encounters').filter(each => each.status === 'active');
  // A stay without a ward name is tested as an empty string and so counts as not intensive.
  const isIntensive = ({ ward }: Encounter) => /Intensive|Dependency/.test(ward ?? '');
  const inpatients = stays.filter(each => each.type === 'IPD' && each.bedId && !isIntensive(each));
  const outpatients = stays.filter(each => each.type === 'OPD');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // A patient who can't be found fails the gender test first, so yearsOf is not called without
  // one.
  const mother = outpatients.find(({ patientId }) => {
    const patient = patients.get(patientId);
    return patient?.gender === 'female' && yearsOf(patient) > 17 && yearsOf(patient) < 45;
  });
  // The code must exist in wards: callers read _id from the result at once, which throws on
  // undefined.
  const ward = (code: string) => wards.find(each => each.code === code)!;
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  // Starting at different offsets spreads the requests over different inpatients, and those
  // already in the target ward are passed over. With 20 inpatients or fewer, from(20, 'HDU') finds
  // nobody.
  const from = (start: number, to: string) =>
    inpatients.slice(start).find(each => each.wardId !== ward(to)._id);
  const requests: [
    stay: Encounter | undefined,
    to: string,
    minutes: number,
    reason: string,
    needs: string[],
  ][] = [
    [from(20, 'HDU'), 'HDU', 25, 'Deteriorating, needs closer watch', ['Oxygen', 'Cardiac monitor']],
    [mother, 'MAT', 100, 'Induction of labour tomorrow', []],
    [from(24, 'SW'), 'SW', 310, 'Operation in the morning', ['Suction']],
    [outpatients.find(each => each !== mother), 'MW', 12, 'Dehydrated, needs fluids overnight', ['Oxygen']],
    [from(30, 'ISO'), 'ISO', 45, 'Sputum positive for tuberculosis', ['Isolation room']],
  ];
  // Whoever has moved was asked for, or moved by the ward itself; of some others it was refused.
  const done = inpatients.flatMap(stay => {
    // Only the first former bed counts; a stay without one drops out of the flattened list.
    const [bed] = (stay.formerBeds as FormerBed[] | undefined) ?? [];
    return bed ? { stay, bed } : [];
  });
  // Even positions become approved requests, odd ones completed moves that nobody requested.
  // Refused stays pass an empty from, so they keep the present ward and bed as their origin.
  const past = [
    ...done.map(({ stay, bed }, index) => ({
      stay,
      from: { fromWardId: wards.find(({ name }) => name === bed.wardName)!._id, fromBedId: bed.bedId },
      to: stay.wardId,
      toBedId: stay.bedId,
      status: index % 2 === 0 ? 'approved' : 'completed',
      isRequest: index % 2 === 0,
      at: bed.releasedAt,
    })),
    ...inpatients.slice(40, 44).map((stay, index) => ({
      stay,
      from: {},
      to: ward(stay.wardId === ward('SW')._id ? 'MW' : 'SW')._id,
      toBedId: undefined,
      status: 'rejected',
      isRequest: true,
      at: sample.time(-1 - index, 9 + index, dice.int(0, 59)),
    })),
  ];
  const row = (key: string, stay: Encounter, fields: object) => {
    const _id = sampleId('transfer', key);
    return {
      _id,
      id: _id,
      patientId: stay.patientId,
      ...(stay.type === 'IPD' && {
        admissionId: stay._id,
        fromWardId: stay.wardId,
        fromBedId: stay.bedId,
      }),
      requestedById: stay.doctorId,
      requestedByName: stay.doctorName,
      facilityId: harbour._id,
      ...fields,
    };
  };
  return [
    ...requests.flatMap(([stay, to, minutes, reason, needs], index) => {
      // Skipping happens after the index is given, so a request without a stay doesn't shift the
      // ids of the others.
      if (!stay) return [];
      const at = minutesAgo(minutes);
      // Outpatients have no bed to leave, so theirs becomes an admission request.
      const isAdmission = stay.type !== 'IPD';
      return row(`request ${index}`, stay, {
        status: 'pending',
        isRequest: true,
        ...(isAdmission && { requestType: 'admission', requestMeta: { condition: 'stable' } }),
        toWardId: ward(to)._id,
        reason,
        ...(needs.length > 0 && { notes: `Bed requirements: ${needs.join(', ')}` }),
        requestedAt: at,
        createdAt: at,
      });
    }),
    ...past.map(({ stay, from: left, to, toBedId, status, isRequest, at }, index) =>
      row(`past ${index}`, stay, {
        ...left,
        status,
        isRequest,
        toWardId: to,
        toBedId,
        reason: 'Closer to the operating theatre',
        requestedAt: at,
        createdAt: at,
      }),
    ),
  ];
}
