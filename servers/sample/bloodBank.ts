/*
 * Produces the donors, bags and issue records of one facility's blood bank. The data builds up in
 * steps: bags are made for transfusion requests that are ready or issued, free stock is added, and
 * the issued bags are later read back and joined with their requests to give issue records. Bags
 * point to donors by working out the donor id from an index again, so both sides must keep the
 * same DONORS and the same id key.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { FAMILY, FEMALE, MALE } from './words';

export interface Unit {
  _id: string;
  id: string;
  unitNumber: string;
  bloodGroup: string;
  component: string;
  volumeMl: number;
  collectionDate: string;
  expiryDate: string;
  status: string;
  /** The request that it is kept for, or was given to. */
  requestId?: string;
  /** When it was found to go with the blood of that patient. */
  crossmatchedAt?: string;
  donorId?: string;
  storageLocation?: string;
  facilityId: string;
  createdAt?: string;
}

interface Request {
  _id: string;
  patientId: string;
  patientNameSnapshot?: string;
  bloodGroupRequired: string;
  componentRequired: string;
  unitsRequested: number;
  status: string;
  facilityId: string;
  createdAt: string;
}

/** As often as people have them, each at least once in twenty. */
const GROUPS = [
  ...Array<string>(7).fill('O_POS'),
  ...Array<string>(5).fill('A_POS'),
  ...Array<string>(3).fill('B_POS'),
  ...['AB_POS', 'O_NEG', 'O_NEG', 'A_NEG', 'B_NEG', 'AB_NEG'],
];

/** How many days each component keeps, and how much is in a bag. */
export const COMPONENTS: Record<string, { days: number; volumeMl: number }> = {
  whole_blood: { days: 35, volumeMl: 450 },
  packed_red_cells: { days: 42, volumeMl: 280 },
  fresh_frozen_plasma: { days: 365, volumeMl: 220 },
  platelets: { days: 5, volumeMl: 60 },
  cryoprecipitate: { days: 365, volumeMl: 20 },
};
/**
 * Twenty entries, so one is worth 5 percent: packed red cells come up in 45 percent of picks.
 */
const KINDS = [
  ...Array<string>(9).fill('packed_red_cells'),
  ...Array<string>(5).fill('whole_blood'),
  ...['fresh_frozen_plasma', 'fresh_frozen_plasma', 'fresh_frozen_plasma'],
  ...['platelets', 'platelets', 'cryoprecipitate'],
];

const DONORS = 40;
const IN_STOCK = 210;

export function bloodDonors(sample: Sample): object[] {
  const dice = sample.dice('blood donors');
  return Array.from({ length: DONORS }, (_, index) => {
    const _id = sampleId('blood donor', index);
    const gender = dice.chance(0.4) ? 'female' : 'male';
    const firstName = dice.pick(gender === 'female' ? FEMALE : MALE);
    const lastName = dice.pick(FAMILY);
    // The month stays between 1 and 9, as the fixed 0 before it requires: donor 39 is born on
    // 1966-04-14. Last donations lie at most 300 days back, after the creation of the record at
    // least 361 days ago.
    return {
      _id,
      id: _id,
      donorNumber: `D-${String(1_001 + index)}`,
      firstName,
      lastName,
      bloodGroup: GROUPS[index % GROUPS.length],
      gender,
      phone: `+675 7${String(2_000_000 + index * 7_919).slice(0, 7)}`,
      dateOfBirth: `${String(1965 + (index % 38))}-0${String((index % 9) + 1)}-14`,
      // Some give for the first time.
      ...(index % 8 !== 0 && { lastDonationDate: `${sample.day(-dice.int(5, 300))}T00:00:00.000Z` }),
      facilityId: harbour._id,
      createdAt: sample.time(-400 + index),
    };
  });
}

interface Bag {
  number: number;
  bloodGroup: string;
  component: string;
  status: string;
  /** Days since it was taken. */
  age: number;
  requestId?: string;
  crossmatchedAt?: string;
}

/**
 * `number` must be unique, as the id, unit number and shelf come from it, and the component must
 * be a key of COMPONENTS.
 */
function bag(sample: Sample, dice: Dice, { number, age, ...fields }: Bag): Unit {
  const { days, volumeMl } = COMPONENTS[fields.component]!;
  const _id = sampleId('blood unit', number);
  const donor = dice.int(0, DONORS - 1);
  // Expiry is the shelf life less the age: red cells taken 44 days ago give 42 - 44 = -2 and
  // expired two days ago. Bag 7 lies in Fridge B, Shelf 3.
  return {
    _id,
    id: _id,
    unitNumber: `BU-${String(5_100 + number)}`,
    volumeMl,
    collectionDate: `${sample.day(-age)}T00:00:00.000Z`,
    expiryDate: `${sample.day(days - age)}T00:00:00.000Z`,
    storageLocation: `Fridge ${'ABC'[number % 3]}, Shelf ${String((number % 5) + 1)}`,
    donorId: sampleId('blood donor', donor),
    ...fields,
    facilityId: harbour._id,
    createdAt: sample.time(-age, 9),
  };
}

/** What requests keep or were given, and what lies in the fridges: some of it spoils this week, some has. */
export function bloodUnits(sample: Sample): object[] {
  const dice = sample.dice('blood units');
  // Shared by both lists below, so the stock goes on counting where the given bags stop and no id
  // repeats.
  let number = 0;
  // Makes one bag for each unit requested. The crossmatch is the later of the request and 15:00
  // yesterday; ISO strings sort by time, so the last one is the latest.
  const given = sample
    .rows<Request>('ehr/blood-bank/transfusion-requests')
    .filter(each => each.facilityId === harbour._id && ['ready', 'issued'].includes(each.status))
    .flatMap(request =>
      Array.from({ length: request.unitsRequested }, () =>
        bag(sample, dice, {
          number: number++,
          bloodGroup: request.bloodGroupRequired,
          component: request.componentRequired,
          status: request.status === 'ready' ? 'reserved' : 'issued',
          age: 2,
          requestId: request._id,
          crossmatchedAt: [request.createdAt, sample.time(-1, 15)].sort().at(-1),
        }),
      ),
    );
  // Size 'none' leaves out the stock, but not the bags tied to requests.
  const stock = Array.from({ length: sample.size === 'none' ? 0 : IN_STOCK }, (_, index) => {
    const component = dice.pick(KINDS);
    const isRed = /blood|red/.test(component);
    // Ages up to 44 days pass the 35 of whole blood and the 42 of red cells, which gives the
    // spoiled bags. The second chance is drawn when the first fails, so about 2.85 percent are
    // discarded.
    return bag(sample, dice, {
      number: number++,
      bloodGroup: GROUPS[index % GROUPS.length]!,
      component,
      status: dice.chance(0.05) ? 'quarantined' : dice.chance(0.03) ? 'discarded' : 'available',
      age: isRed ? dice.int(1, 44) : dice.int(0, component === 'platelets' ? 5 : 60),
    });
  });
  return [...given, ...stock];
}

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/** The units that were given out: waiting at the ward, running, or given. */
export function bloodIssues(sample: Sample): object[] {
  const dice = sample.dice('blood issues');
  const requests = new Map(
    sample.rows<Request>('ehr/blood-bank/transfusion-requests').map(each => [each._id, each]),
  );
  return sample
    .rows<Unit>('ehr/blood-bank/units')
    .filter(unit => unit.status === 'issued')
    .map((unit, index) => {
      const _id = sampleId('blood issue', unit._id);
      const issuedAt = minutesAgo(dice.int(20, 300));
      // Units take turns: waiting, running, given. A running one keeps the status 'issued' and
      // differs from a waiting one by transfusionStartedAt, at most 15 minutes ago and so later
      // than the issue, at least 20 minutes ago.
      const isRunning = index % 3 === 1;
      const isGiven = index % 3 === 2;
      // The request is found because bloodUnits gives the status 'issued' only to bags made from a
      // request, whose id they carry.
      const { _id: requestId, patientId, patientNameSnapshot } = requests.get(unit.requestId ?? '')!;
      return {
        _id,
        id: _id,
        status: isGiven ? 'transfused' : 'issued',
        issuedAt,
        ...((isRunning || isGiven) && { transfusionStartedAt: minutesAgo(dice.int(5, 15)) }),
        transfusionRequest: { _id: requestId, patientId, patientNameSnapshot },
        bloodUnit: {
          _id: unit._id,
          unitNumber: unit.unitNumber,
          bloodGroup: unit.bloodGroup,
          component: unit.component,
        },
        facilityId: unit.facilityId,
        createdAt: issuedAt,
      };
    });
}
