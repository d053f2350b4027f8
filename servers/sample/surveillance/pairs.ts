/*
 * Builds the pairs of records that may belong to one person, and ties them to recent surveillance
 * events of the same country. Each pair looks for a source event and a second one with the same
 * indicator, and marks both as taken so that no other pair uses them. Which events a pair gets
 * therefore depends on the order in which the pairs are built, which differs from the order in
 * which they are returned. Names and scores come from the table or the dice, places from the
 * events.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { greenwichDay } from './days';
import type { SurveillanceEventRow } from './events';

export interface PairSide {
  name?: string;
  dateOfBirth?: string;
  gender: string;
  nhiNumber: string;
  phone?: string;
  village?: string;
  facilityName: string;
  source: string;
}

/**
 * The event ids are missing where no fitting event was left. The resolved fields are set on pairs
 * decided by hand, and versions on a single pair.
 */
export interface PairRow {
  _id: string;
  countryCode: string;
  regionCode: string;
  districtCode: string;
  patientA: PairSide;
  patientB: PairSide;
  matchScore: number;
  matchedFields: string[];
  matchClass: 'possible' | 'probable';
  status: string;
  flaggedAt: string;
  createdAt: string;
  sourceEventId?: string;
  candidateEventId?: string;
  resolvedByName?: string;
  resolvedAt?: string;
  notes?: string;
  versions?: object[];
}

type Written = [
  name: string,
  born: string,
  gender: string,
  nhi: string,
  phone: string,
  village: string,
  source: string,
];
/**
 * The facility name is passed apart from the written data because it comes from the event that the
 * pair is tied to.
 */
const side = (
  [name, dateOfBirth, gender, nhiNumber, phone, village, source]: Written,
  facilityName: string,
) => ({
  name,
  dateOfBirth,
  gender,
  nhiNumber,
  phone,
  village,
  facilityName,
  source,
});

/**
 * Some rows hold this very array as their matchedFields, so changing it in place on one row would
 * change the others.
 */
const NAMED = ['full_name', 'date_of_birth', 'gender'];

/** People who may be one, as real indexes find them: one person written twice, twins, father and son, a married name. */
const WAITING: [a: Written, b: Written, score: number, matched: string[]][] = [
  [
    [
      'Elizabeth Tuilagi-Namaliu',
      '1980-05-12',
      'Female',
      'NHI-204817',
      '+675 7123 4567',
      'Butibam, Lae',
      'ehr',
    ],
    ['Elisabeth Tuilagi', '1980-05-12', 'Female', 'NHI-198340', '7123 4567', 'Tatana, Port Moresby', 'lis'],
    91,
    [...NAMED, 'phone'],
  ],
  [
    ['Joseph Wari', '2026-11-03', 'Male', 'NHI-231702', '7488 1203', 'Bulolo', 'ehr'],
    ['Josephine Wari', '2026-11-03', 'Female', 'NHI-231703', '7488 1203', 'Bulolo', 'ehr'],
    87,
    ['full_name', 'date_of_birth', 'phone', 'village_/_address', 'facility'],
  ],
  [
    ['Peter Kapi', '1961-02-19', 'Male', 'NHI-104411', '7301 2290', 'Wau', 'ehr'],
    ['Peter Kapi', '1986-02-19', 'Male', 'NHI-187720', '7301 2290', 'Wau', 'gp'],
    74,
    ['full_name', 'date_of_birth', 'phone', 'village_/_address'],
  ],
  [
    ['Grace Mondo', '1994-07-30', 'Female', 'NHI-210098', '7655 0912', 'Goroka', 'ehr'],
    ['Grace Mondo Yama', '1994-07-30', 'Female', 'NHI-210098', '7210 3345', 'Kainantu', 'registry'],
    93,
    [...NAMED, 'nhi_/_patient_id'],
  ],
  [
    ['Samuel Tau', '2003-01-04', 'Male', 'NHI-221345', '', 'Gerehu', 'lis'],
    ['Samuel Tauna', '2003-04-01', 'Male', 'NHI-219007', '', 'Gerehu', 'ehr'],
    66,
    ['full_name', 'village_/_address'],
  ],
  [
    ['Mary Aiyo', '1975-10-11', 'Female', 'NHI-133870', '7099 4512', 'Madang', 'ehr'],
    ['Mary Aiyo', '1975-10-11', 'Female', 'NHI-133807', '7099 4512', 'Madang', 'lis'],
    96,
    [...NAMED, 'phone', 'village_/_address'],
  ],
  [
    ['Baby of Ruth Gima', '2026-12-21', 'Male', 'NHI-233101', '7512 8890', 'Hohola', 'ehr'],
    ['Baby of Ruth Gima', '2026-12-21', 'Male', 'NHI-233102', '7512 8890', 'Hohola', 'ehr'],
    98,
    [...NAMED, 'phone', 'village_/_address', 'facility'],
  ],
  [
    ['Tom Bira', '1952-06-25', 'Male', 'NHI-090112', '', 'Wewak', 'gp'],
    ['Thomas Bira', '1952-06-25', 'Male', 'NHI-121556', '7433 1001', 'Maprik', 'ehr'],
    81,
    NAMED,
  ],
  [
    ['Lucy Kaupa', '1988-03-17', 'Female', 'NHI-175523', '7822 6650', 'Kundiawa', 'ehr'],
    ['Lucy Kaupa', '1988-03-17', 'Female', 'NHI-175523', '7822 6650', 'Kundiawa', 'registry'],
    99,
    [...NAMED, 'nhi_/_patient_id', 'phone'],
  ],
  [
    ['David Sori', '2011-09-09', 'Male', 'NHI-226690', '7119 0072', 'Popondetta', 'ehr'],
    ['Daniel Sori', '2011-09-09', 'Male', 'NHI-226691', '7119 0072', 'Popondetta', 'ehr'],
    85,
    ['date_of_birth', 'gender', 'phone', 'village_/_address'],
  ],
  [
    ['Anna Pokawin', '1999-12-02', 'Female', 'NHI-207734', '7340 5561', 'Lorengau', 'ehr'],
    ['Ana Pokawin', '1999-12-02', 'Female', 'NHI-211230', '7340 5561', 'Lorengau', 'gp'],
    90,
    [...NAMED, 'phone'],
  ],
  [
    ['Michael Haro', '1970-08-08', 'Male', 'NHI-128865', '', 'Kerema', 'lis'],
    ['Michael Harofere', '1970-08-09', 'Male', 'NHI-130021', '', 'Kerema', 'ehr'],
    62,
    ['full_name', 'gender'],
  ],
];

/**
 * Nine matched automatically and six decided by hand; the position also gives the pair its number,
 * from 100 on.
 */
const DONE = [
  ...Array.from({ length: 9 }, () => 'auto_matched'),
  ...['resolved', 'accepted', 'deferred', 'deferred', 'rejected', 'rejected'],
];
const FIRST = ['Steven', 'Martha', 'Paul', 'Dorothy', 'Isaac', 'Helen', 'Simon', 'Rachel'];
const LAST = ['Numa', 'Kila', 'Waim', 'Opa', 'Temu', 'Lavu', 'Raka'];

/** The queue of the patient index: twelve pairs wait in Papua New Guinea, others are decided, two are Samoa's. */
export function pairs(sample: Sample): PairRow[] {
  // Used for the decided pairs alone; the waiting ones take no draws.
  const dice = sample.dice('surveillance pairs');
  const events = sample.rows<SurveillanceEventRow>('surveillance/events');
  // Dates written as year, month and day sort as text, so comparing strings is enough. Today and
  // the ten days before it pass.
  const recent = (country: string) =>
    events.filter(
      // An event of several cases tells of other patients, too.
      ({ countryCode, countValue, eventDate }) =>
        countryCode === country && countValue === 1 && eventDate >= greenwichDay(sample, -10),
    );
  // Shared by all calls of pair below, which is what keeps an event from being used twice.
  const taken = new Set<string>();
  const known = { PG: recent('PG'), WS: recent('WS') };
  // The number and the country make the id, so a number must be unique within its country: 0 to 10
  // wait, 90 is the conflict, 100 to 114 are decided. What is passed in more overrides the
  // defaults, such as the pending status.
  const pair = (
    at: number,
    country: 'PG' | 'WS',
    [a, b, matchScore, matchedFields]: (typeof WAITING)[number],
    more: Partial<PairRow> = {},
  ): PairRow => {
    const list = known[country];
    const free = (each: SurveillanceEventRow) => !taken.has(each._id);
    // Starts at a different place for each number, so that neighbours don't cluster: with 200
    // events, number 3 starts at 291 % 200 = 91. The search runs to the end of the list without
    // wrapping. An empty list gives undefined, and the fallbacks below apply.
    const event = list.slice((at * 97) % Math.max(list.length, 1)).find(free);
    // Where the facility is among the matched fields, both records must come from the same one.
    const isElsewhere = !matchedFields.includes('facility');
    // The source event is not marked as taken yet, hence the comparison of ids. Without a source
    // event the first condition fails for each candidate, so the later ones never read from
    // undefined.
    const other = list.find(
      each =>
        each.indicatorCode === event?.indicatorCode &&
        each._id !== event._id &&
        free(each) &&
        (each.facilityId !== event.facilityId) === isElsewhere,
    );
    for (const each of [event, other]) if (each) taken.add(each._id);
    // Spread over twelve days by the number: 0 is flagged one day ago, 11 twelve days ago, 100
    // five days ago as 100 % 12 is 4.
    const flaggedAt = sample.time(-1 - (at % 12), 3, at % 60);
    // If both were at one facility, side B takes its name from the source event, even when no
    // second event was found. A score of 85 is already probable, 81 only possible.
    return {
      _id: sampleId('surveillance pair', `${country} ${at}`),
      countryCode: country,
      regionCode: event?.regionCode ?? '',
      districtCode: event?.districtCode ?? '',
      patientA: side(a, event?.facilityName ?? 'Lae General Hospital'),
      patientB: side(b, (isElsewhere ? other : event)?.facilityName ?? 'Bulolo Clinic'),
      matchScore,
      matchedFields,
      matchClass: matchScore >= 85 ? 'probable' : 'possible',
      status: 'pending',
      flaggedAt,
      createdAt: flaggedAt,
      sourceEventId: event?._id,
      candidateEventId: other?._id,
      ...more,
    };
  };
  // These are built first and so choose their events before the conflict and the other waiting
  // pairs do.
  const decided = DONE.map((status, at) => {
    const name = `${dice.pick(FIRST)} ${dice.pick(LAST)}`;
    // Months 1 to 9 and days 10 to 19 need no padding and exist in every year: 1987, 4 and 6 give
    // 1987-04-16.
    const born = `${dice.int(1950, 2020)}-0${dice.int(1, 9)}-1${dice.int(0, 9)}`;
    const number = dice.int(110_000, 229_000);
    const written: Written = [name, born, dice.pick(['Female', 'Male']), `NHI-${number}`, '', 'Lae', 'ehr'];
    // The same person and number from another source, so the two sides differ in source and
    // facility alone.
    const other: Written = [name, born, written[2], `NHI-${number}`, '', 'Lae', 'lis'];
    const isByHand = status !== 'auto_matched';
    // Decisions fall in the hour after the latest time at which a pair can be flagged, so none is
    // decided before it was flagged.
    return pair(100 + at, 'PG', [written, other, isByHand ? 78 : 97, NAMED], {
      status,
      ...(isByHand && { resolvedByName: 'Naomi Pok', resolvedAt: sample.time(-1, 4, at) }),
    });
  });
  // The last pair of the table, with the two histories that disagree; their names and dates must
  // stay in line with that entry.
  const conflict = pair(90, 'PG', WAITING[11]!, {
    versions: [
      {
        versionLabel: 'Version of the health record',
        authorName: 'Lina Ross',
        authorRole: 'Registration clerk',
        patientName: 'Michael Harofere',
        patientAge: 56,
        patientLocation: 'Kerema',
        timeStamp: sample.time(-3, 2, 15),
        fields: [
          { field: 'Surname', before: 'Haro', after: 'Harofere', changed: true },
          { field: 'Village', before: 'Kerema', after: 'Kerema' },
        ],
      },
      {
        versionLabel: 'Version of the laboratory',
        authorName: 'Kerema Hospital Laboratory',
        patientName: 'Michael Haro',
        timeStamp: sample.time(-2, 6, 40),
        fields: [{ field: 'Date of birth', before: '1970-08-09', after: '1970-08-08', changed: true }],
      },
    ],
  });
  // The slice leaves out the twelfth entry, which is the conflict. The Samoan pair may reuse
  // number 1, as its country is part of the id.
  return [
    ...WAITING.slice(0, 11).map((each, at) => pair(at, 'PG', each)),
    conflict,
    ...decided,
    pair(1, 'WS', [
      ["Sina Fa'alogo", '1991-04-22', 'Female', 'NHI-300412', '772 1045', "Fa'asaleleaga", 'ehr'],
      ['Sina Faalogo', '1991-04-22', 'Female', 'NHI-300777', '772 1045', 'Salelologa', 'gp'],
      88,
      [...NAMED, 'phone'],
    ]),
  ];
}
