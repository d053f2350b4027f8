/*
 * Makes the rows of a hospital kitchen: menus, diets of inpatients, bed statements of the wards,
 * catering requests, stock and purchasing. Fixed tables give the content, and dates are counted
 * from the sample's day, so that the rows stay current. Diets also read encounters and theatre
 * bookings, while statements and requests take names from the staff. The stock functions share one
 * table and derive item ids from its names, which is what joins items, movements and requisitions.
 * Every row carries the facility in `own`.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { wards } from './places';
import { soFar } from './soFar';
import type { StaffMember } from './staff';
import type { SampleBooking } from './theatre';

const own = { facilityId: harbour._id };
const HOUR = 3_600_000;

/** The kitchen's week, meal by meal: the usual dish, the light one, the one for special diets. */
const DISHES: Readonly<
  Record<string, readonly (readonly [normal: string, allergens: string, soft: string, special: string])[]>
> = {
  breakfast: [
    ['Bread, butter and banana', 'Wheat,Milk', 'Rice porridge', 'Wholemeal bread and papaya'],
    ['Scrambled egg and bread', 'Egg,Wheat', 'Rice porridge', 'Boiled cassava and papaya'],
    ['Sweet potato and pineapple', 'None', 'Mashed sweet potato', 'Oats without sugar'],
  ],
  lunch: [
    ['Satay chicken and rice', 'Peanut', 'Chicken broth with rice', 'Grilled chicken without salt'],
    ['Fish in coconut milk, taro', 'Fish', 'Mashed taro and pumpkin', 'Steamed fish and greens'],
    ['Beef stew and rice', 'Wheat', 'Minced beef with pumpkin', 'Lean beef and greens'],
    ['Egg curry and rice', 'Egg', 'Soft rice with egg', 'Bean curry without salt'],
  ],
  dinner: [
    ['Tuna rice', 'Fish', 'Fish soup', 'Tuna salad'],
    ['Pork and sweet potato', 'None', 'Sweet potato soup', 'Vegetables and beans'],
    ['Noodles with vegetables', 'Wheat,Egg', 'Vegetable soup', 'Vegetables and rice'],
  ],
};

/** Lunch of today has peanuts: whoever tries the kitchen sees what that does. */
function dishesOf(kind: string, at: object, today = 0): object[] {
  // Gives nine rows a day, three meals in three diets, ordered by day, meal and diet; `menuItems`
  // relies on that order when it cuts a week short.
  return Array.from({ length: 7 }, (_, dayIndex) =>
    Object.entries(DISHES).flatMap(([meal, dishes]) => {
      // Counts from today, so today gets the first dish of each list. The 84 keeps the number
      // positive and, being a multiple of 3 and 4, does not shift the lists; one of another
      // length, such as five, would no longer start today. With today at 2 (Wednesday), Monday's
      // lunch is 82 % 4 = 2, the beef stew.
      const [normal, allergens, soft, special] = dishes[(dayIndex - today + 12 * 7) % dishes.length]!;
      // One of them is a dish of which nobody has said what it holds.
      const isUnsaid = meal === 'dinner' && dayIndex === (today + 6) % 7;
      const dish = (diet: string, name: string, holds: string, costPerServe: number) => {
        // `kind` holds the week or the cycle, without which equal days of different weeks would
        // share an id.
        const _id = sampleId(`menu ${kind}`, `${dayIndex} ${meal} ${diet}`);
        return {
          _id,
          id: _id,
          ...at,
          ...own,
          dayIndex,
          meal,
          diet,
          specialDiet: null,
          dish: name,
          allergens: holds ? holds.split(',') : [],
          costPerServe,
          note: null,
        };
      };
      // Read from the name of the dish alone: 'Fish soup' gives Fish, 'Minced beef with pumpkin'
      // gives None. A new dish that holds something else needs its word added here or in the test
      // below. The normal dish has its allergens in the table instead.
      const softHolds = /egg/i.test(soft) ? 'Egg' : /fish/i.test(soft) ? 'Fish' : 'None';
      const specialHolds = /fish|tuna/i.test(special)
        ? 'Fish'
        : /bread|oats/i.test(special)
          ? 'Wheat'
          : 'None';
      // An unsaid dish ends up with an empty list, whereas one known to hold nothing lists 'None';
      // readers can tell the two apart.
      return [
        dish('normal', normal, isUnsaid ? '' : allergens, meal === 'breakfast' ? 2.4 : 6.8),
        dish('soft', soft, softHolds, 4.1),
        dish('special', special, specialHolds, 7.2),
      ];
    }),
  ).flat();
}

/**
 * Turns the Sunday-first count of JavaScript into Monday 0 to Sunday 6: Wednesday is (3 + 6) % 7 =
 * 2, Sunday 6. Noon in UTC, read back in UTC, keeps the weekday independent of the time zone of
 * the machine.
 */
const weekdayOf = (sample: Sample): number => (new Date(`${sample.day()}T12:00:00Z`).getUTCDay() + 6) % 7;
/**
 * On a Wednesday, `weeks` of -1 asks for day -7 - 2 = -9, the Monday of last week.
 */
const mondayOf = (sample: Sample, weeks = 0): string => sample.day(7 * weeks - weekdayOf(sample));

/** This week and the one before, as the wards see them, and four weeks that repeat. */
export function menuItems(sample: Sample): object[] {
  // Both weeks are laid out around today's weekday and so have the same dishes. The cycle weeks
  // leave `today` at 0 and start each list on Monday. Of the 63 rows of the fourth, 40 remain:
  // four full days, Friday's breakfast and its normal lunch.
  const weeks = [-1, 0].map(week => mondayOf(sample, week));
  return [
    ...weeks.flatMap(weekStart => dishesOf(weekStart, { weekStart }, weekdayOf(sample))),
    // The last of them has gaps.
    ...[1, 2, 3].flatMap(cycleWeek => dishesOf(`cycle ${cycleWeek}`, { cycleWeek })),
    ...dishesOf('cycle 4', { cycleWeek: 4 }).slice(0, 40),
  ];
}

export const menuWeeks = (sample: Sample): object[] =>
  [-1, 0].map(week => {
    const weekStart = mondayOf(sample, week);
    // Three days before the Monday of the week, that is on the Friday before it.
    const published = {
      publishedAt: sample.time(7 * week - weekdayOf(sample) - 3, 15),
      publishedByName: 'Rose Bina',
    };
    const _id = sampleId('menu week', weekStart);
    return {
      _id,
      id: _id,
      weekStart,
      ...own,
      status: 'published',
      source: 'cycle',
      cycleWeek: 1,
      ...published,
    };
  });

/**
 * An inpatient who has no bed yet is left out and so gets no diet row.
 */
const staysIn = (sample: Sample): Encounter[] =>
  sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.status === 'active' && each.type === 'IPD' && each.bedId);

const SPECIAL = ['Diabetic', 'Diabetic', 'Low salt', 'Renal'];

/** What inpatients eat. Some of them fast, one of whom has come back from theatre. */
export function patientDiets(sample: Sample): object[] {
  const dice = sample.dice('diets');
  const now = Date.now();
  const stays = staysIn(sample);
  const here = new Set(stays.map(({ patientId }) => patientId));
  // The latest finished operation of somebody who still lies in a bed. `filter` makes a new array,
  // so sorting does not disturb the rows of the sample.
  const operation = sample
    .rows<SampleBooking>('ehr/theatre-bookings')
    .filter(each => each.status === 'completed' && each.actualEndTime && here.has(each.patientId))
    .sort((a, b) => String(a.actualEndTime).localeCompare(String(b.actualEndTime)))
    .at(-1);
  // Patients with a planned operation less than 24 hours away, in either direction: one that
  // should have begun this morning and has not still counts.
  const waits = new Set(
    sample
      .rows<SampleBooking>('ehr/theatre-bookings')
      .filter(({ status }) => ['scheduled', 'confirmed'].includes(status))
      .filter(({ scheduledStart }) => Math.abs(Date.parse(scheduledStart) - now) < 24 * HOUR)
      .map(({ patientId }) => patientId),
  );
  // Eight hours before the planned start: for an operation at 10:00 the fast began at 02:00.
  // Without an operation this is no valid time, and `toISOString` would throw on it, but it is
  // read only where `isForgotten` holds.
  const forgottenFrom = Date.parse(operation?.scheduledStart ?? '') - 8 * HOUR;
  return stays.flatMap((stay, index) => {
    // This patient's operation is over, yet the fast is still open. The checks below skip their
    // dice for this one, so that the row exists and is fasting in every case.
    const isForgotten = stay.patientId === operation?.patientId;
    // Nobody has asked yet what they eat.
    if (!isForgotten && dice.chance(0.06)) return [];
    // The second chance applies only to who is not on soft food: 12 % soft, 10 % of the other 88 %
    // special, about 79 % normal.
    const diet = dice.chance(0.12) ? 'soft' : dice.chance(0.1) ? 'special' : 'normal';
    const isFasting = isForgotten || dice.chance(0.07);
    // Used only in a fasting row, where it also decides the reason given.
    const mode = isForgotten || waits.has(stay.patientId) ? 'after_theatre' : 'open';
    // The id is that of the patient, so there can be one diet per patient, not one per stay. The
    // special diet goes by the position among the stays, not by a draw.
    return {
      _id: stay.patientId,
      id: stay.patientId,
      patientId: stay.patientId,
      encounterId: stay._id,
      ...own,
      diet,
      specialDiet: diet === 'special' ? SPECIAL[index % SPECIAL.length] : null,
      note: null,
      recommendedBy: diet === 'normal' ? null : stay.doctorName,
      dietConfirmed: true,
      fasting: isFasting,
      ...(isFasting && {
        fastingFrom: new Date(isForgotten ? forgottenFrom : now - dice.int(2, 7) * HOUR).toISOString(),
        fastingUntil: null,
        fastingUntilMode: mode,
        fastingReason: mode === 'after_theatre' ? 'Before theatre' : 'Before a test',
      }),
    };
  });
}

/** Wards that get no trays from the kitchen. */
export const UNSERVED = wards
  .filter(({ type }) => ['nicu', 'emergency'].includes(type))
  .map(({ _id }) => _id);

/**
 * Signed this morning, but for one ward that signed on paper and one that has not yet; what they hold is completed when it
 * is first read.
 */
export function bedStatements(sample: Sample): object[] {
  // Any role that contains the word counts, a head nurse as well.
  const nurses = sample.rows<StaffMember>('ehr/staff').filter(each => /nurse/i.test(each.role));
  const served = wards.filter(({ _id }) => !UNSERVED.includes(_id));
  return [0, -1].flatMap(day =>
    served.flatMap((ward, at) => {
      // Both exceptions apply to today only; yesterday every served ward signed on screen. The
      // paper figures must add up: 11 normal and 1 special make 12 meals, and the special one
      // appears again under its type.
      const isMissing = day === 0 && ward.code === 'OW';
      const isPaper = day === 0 && ward.code === 'MEN';
      // Nurses take the wards in turn. `Math.max` avoids a remainder by zero; with no nurses the
      // result is undefined and no statement is made.
      const nurse = nurses[at % Math.max(1, nurses.length)];
      if (isMissing || !nurse) return [];
      const date = sample.day(day);
      const _id = `${ward._id}.${date}`;
      // The wards sign four minutes apart from 06:20 on, so the fourth signs at 06:32. The time
      // goes through `soFar` because early in the day it may still be ahead.
      const signedAt = soFar(sample.time(day, 6, 20 + at * 4));
      return {
        _id,
        id: _id,
        wardId: ward._id,
        date,
        ...own,
        signedAt,
        signedByName: nurse.name,
        ...(isPaper
          ? {
              status: 'paper',
              source: 'paper',
              lines: [],
              paper: {
                patients: 12,
                meals: 12,
                normal: 11,
                soft: 0,
                special: 1,
                fasting: 0,
                specialByType: { Renal: 1 },
              },
            }
          : { status: 'signed', source: 'screen', signedBy: nurse.userId }),
      };
    }),
  );
}

/**
 * `day` counts from today, negative for the past. `more` holds what only some requests have, and
 * it wins over the common fields.
 */
const REQUESTS: readonly (readonly [
  status: string,
  department: string,
  occasion: string,
  day: number,
  time: string,
  people: number,
  needs: string,
  more?: object,
])[] = [
  [
    'new',
    'Surgery',
    'Staff farewell',
    3,
    '12:30',
    24,
    'Lunch,Drinks',
    { dietaryNotes: '3 vegetarian, 1 peanut allergy' },
  ],
  ['sent', 'Paediatrics', 'Training day', 6, '10:00', 18, 'Morning tea', { location: 'Seminar room' }],
  [
    'accepted',
    'Internal Medicine',
    'Handover breakfast',
    0,
    '07:30',
    12,
    'Morning tea,Drinks',
    { decidedByName: 'Rose Bina', estimatedCost: 150, reply: 'Ready from 07:15' },
  ],
  [
    'declined',
    'Outpatients',
    'Garden party',
    1,
    '18:00',
    120,
    'Dinner',
    { decidedByName: 'Rose Bina', reply: 'Too many for one evening' },
  ],
  [
    'delivered',
    'Emergency',
    'Disaster exercise',
    -4,
    '13:00',
    40,
    'Lunch',
    { decidedByName: 'Rose Bina', deliveredByName: 'Rose Bina', receivedByName: 'Helen Sios' },
  ],
  ['cancelled', 'Surgery', 'Journal club', -2, '16:00', 10, 'Afternoon tea'],
];

export function cateringRequests(sample: Sample): object[] {
  const staff = sample.rows<StaffMember>('ehr/staff');
  // Falls back to the first member of staff; with no staff at all there is nobody to ask, and no
  // requests are made.
  const doctor = staff.find(({ name }) => name === 'Daniel Okuk') ?? staff[0];
  if (!doctor) return [];
  return REQUESTS.map(([status, department, occasion, day, time, people, needs, more = {}], at) => {
    const _id = sampleId('catering request', at);
    // `more` is spread last, so a location in it replaces 'Ward office'. A request is made five
    // days before its date but at the latest yesterday: day 3 gives -2, day 6 would give 1 and
    // becomes -1.
    return {
      _id,
      id: _id,
      number: `CR-${String(118 + at).padStart(4, '0')}`,
      ...own,
      status,
      department,
      occasion,
      date: sample.day(day),
      time,
      people,
      needs: needs.split(','),
      chargeTo: department,
      location: 'Ward office',
      requestedBy: doctor.userId,
      requestedByName: doctor.name,
      createdAt: sample.time(Math.min(day - 5, -1), 9, 12),
      ...(status === 'delivered' && { deliveredAt: sample.time(day, 13, 5) }),
      ...more,
    };
  });
}

/**
 * `balance` is what is there now, and `stockMovements` works back from it. Goods with a daily
 * supply have no reorder level; the others leave out `supply` and count as 'stores'.
 */
const STOCK: readonly (readonly [
  name: string,
  unit: string,
  balance: number,
  reorder: number | null,
  cost: number,
  supply?: string,
])[] = [
  ['White rice', '25 kg bag', 14, 10, 92],
  ['Flour', '25 kg bag', 4, 6, 84],
  ['Cooking oil', '20 L drum', 9, 4, 176],
  ['Tinned fish', 'carton of 24', 22, 12, 138],
  ['Sugar', '20 kg bag', 2, 3, 71],
  ['Tea bags', 'carton', 11, 5, 48],
  ['Milk powder', '10 kg tin', 6, 4, 165],
  ['Bread', 'loaf', 60, null, 4.2, 'daily'],
  ['Greens', 'bundle', 35, null, 2, 'daily'],
  ['Frozen chicken', '10 kg carton', 17, 8, 119],
];

export const stockItems = (): object[] =>
  STOCK.map(([name, unit, balance, reorderLevel, unitCost, supply = 'stores']) => {
    const _id = sampleId('catering stock', name);
    return {
      _id,
      id: _id,
      ...own,
      name,
      unit,
      balance,
      reorderLevel,
      unitCost,
      supply,
      supplier: 'Islands Wholesale',
    };
  });

/** Each card ends with the balance of its item. */
export function stockMovements(sample: Sample): object[] {
  const dice = sample.dice('catering stock');
  return STOCK.flatMap(([name, , balance]) => {
    const itemId = sampleId('catering stock', name);
    const moves = [-6, -4, -3, -1, 0].map(day => ({ day, used: dice.int(1, 3) }));
    const received = 8;
    // Works out the opening balance backwards. Flour ends at 4: if 9 were used and 8 received, it
    // opened with 4 + 9 - 8 = 5, and 5 + 8 - 9 leads back to 4.
    let after = balance + moves.reduce((sum, { used }) => sum + used, 0) - received;
    // Each call moves the running balance, so the lines must be made from the oldest to the
    // newest. `quantity` is positive throughout; the type gives the direction.
    const line = (day: number, hour: number, type: string, quantity: number, reference: string) => {
      after += type === 'issued' ? -quantity : quantity;
      const at = soFar(sample.time(day, hour));
      const _id = sampleId('catering movement', `${name} ${day} ${type}`);
      return {
        _id,
        id: _id,
        ...own,
        itemId,
        type,
        quantity,
        date: sample.day(day),
        reference,
        balanceAfter: after,
        at,
      };
    };
    // The opening line adds this amount itself, so the balance has to restart at zero or it would
    // be counted twice.
    const opening = after;
    after = 0;
    return [
      line(-20, 8, 'opening', opening, ''),
      line(-7, 9, 'received', received, 'DN-4471'),
      ...moves.map(({ day, used }) => line(day, 5, 'issued', used, 'Kitchen')),
    ];
  });
}

export function requisitions(sample: Sample): object[] {
  // A name must stand in `STOCK` exactly, otherwise unpacking the missing entry throws. Quantities
  // go by position: 6 for the first, 8 for the second.
  const lines = (...names: string[]) =>
    names.map((name, at) => {
      const [, unit] = STOCK.find(each => each[0] === name)!;
      return { itemId: sampleId('catering stock', name), name, unit, quantity: 6 + at * 2, received: 0 };
    });
  const made = (number: number, status: string, day: number, items: object[], more: object = {}) => {
    const _id = sampleId('requisition', number);
    const sent = {
      sentAt: sample.time(day, 10),
      sentTo: 'accounts@harbour.example',
      raisedByName: 'Rose Bina',
    };
    return {
      _id,
      id: _id,
      ...own,
      number: `FF3-${number}`,
      form: 'FF3',
      status,
      createdAt: sample.time(day, 10),
      items,
      ...sent,
      ...more,
    };
  };
  // What was received fits each status: of the second, all 6 bags of rice but only 3 of 8 cartons
  // of fish; of the third, all 6 drums.
  return [
    made(214, 'sent', -2, lines('Flour', 'Sugar'), { neededBy: sample.day(5) }),
    made(
      213,
      'part_received',
      -9,
      lines('White rice', 'Tinned fish').map((line, at) => ({ ...line, received: at === 0 ? 6 : 3 })),
      { orderNumber: 'PO-8831' },
    ),
    made(
      212,
      'received',
      -16,
      lines('Cooking oil').map(line => ({ ...line, received: 6 })),
      { orderNumber: 'PO-8790' },
    ),
  ];
}

/**
 * A weekly report sets `dayOfWeek` and leaves `dayOfMonth` null.
 */
export const reportSchedules = (): object[] => [
  {
    _id: sampleId('catering schedule', 1),
    ...own,
    report: 'menu',
    cadence: 'weekly',
    at: '15:30',
    dayOfWeek: 4,
    dayOfMonth: null,
    recipients: ['nursing@harbour.example'],
  },
];
