/*
 * Builds the facilities an authority decides about, together with their levels, requests, planned
 * changes, history and gate events. One combined list of places is the base: facilities and levels
 * are both made from it and matched by index, while most of the other builders find a place by its
 * name. Feature and department requests are the exception and use two facilities imported from
 * elsewhere. The facilities are made once when the module loads; what carries a relative date is
 * built on call from the sample's calendar.
 */
import { type Sample, sampleId } from '../kit/sample';
import { MODULES, sampleSchemes } from '../shared/levels';
import { clinic, hilltop } from './facilities';

/** The authority's own country administrator governs only some of these. */
type Place = [name: string, type: 'hospital' | 'clinic' | 'lab', level?: number];

/** The places of the referral network come first: they are the same facilities. */
const PAPUA_NEW_GUINEA: Place[] = [
  ['National Referral Hospital', 'hospital', 7],
  ['Coral Bay Provincial Hospital', 'hospital', 5],
  ['Blue Mountain Provincial Hospital', 'hospital', 5],
  ['Highlands Regional Hospital', 'hospital', 6],
  ['River Bend District Hospital', 'hospital', 4],
  ['Morning Star Health Centre', 'clinic', 3],
  ['Palm Island Health Centre', 'clinic', 3],
  ['Sunrise Community Health Post', 'clinic', 2],
  ['Saint Clare Mission Hospital', 'hospital'],
  ['Rigo District Hospital', 'hospital', 4],
  ['Bogia District Hospital', 'hospital', 4],
  ['Finschhafen District Hospital', 'hospital', 4],
  ['Kaintiba District Hospital', 'hospital', 4],
  ['Tagula Provincial Hospital', 'hospital', 5],
  ['Boroko Women’s Clinic', 'clinic'],
  ['Gerehu Family Clinic', 'clinic', 2],
  ['Tokarara Health Centre', 'clinic', 3],
  ['Kwikila Health Centre', 'clinic', 3],
  ['Bereina Health Centre', 'clinic', 3],
  ['Kairuku Health Centre', 'clinic', 3],
  ['Tapini Health Centre', 'clinic', 3],
  ['Saint Mary Health Post', 'clinic', 2],
  ['Saint Mary Health Post', 'clinic', 2],
  ['Hula Health Post', 'clinic', 2],
  ['Gaire Health Post', 'clinic', 2],
  ['Barakau Health Post', 'clinic', 2],
  ['Kupiano Health Post', 'clinic', 2],
  ['Porebada Aid Post', 'clinic', 1],
  ['Boera Aid Post', 'clinic', 1],
  ['Papa Aid Post', 'clinic', 1],
  ['Manumanu Aid Post', 'clinic', 1],
  ['Tatana Aid Post', 'clinic', 1],
  ['Vabukori Aid Post', 'clinic', 1],
  ['Pari Aid Post', 'clinic', 1],
  ['Central Public Health Laboratory', 'lab'],
];
/**
 * The numbers run the other way here: 1 is the national hospital and 5 the smallest post, while in
 * the list above 7 is the highest. Level numbers can therefore not be compared across schemes.
 */
const SAMOA: Place[] = [
  ['Apia National Hospital', 'hospital', 1],
  ['Upolu Regional Hospital', 'hospital', 2],
  ['Savai’i District Hospital', 'hospital', 3],
  ['Falealupo Health Centre', 'clinic', 4],
  ['Lalomanu Health Centre', 'clinic', 4],
  ['Aleipata Women’s Post', 'clinic', 5],
  ['Manono Island Post', 'clinic', 5],
];
/** Countries without levels of their own use the universal ones. */
const ELSEWHERE: [country: string, places: Place[]][] = [
  [
    'FJ',
    [
      ['Suva Bay Hospital', 'hospital', 6],
      ['Taveuni Health Centre', 'clinic', 3],
      ['Lakeba Nursing Station', 'clinic', 2],
      ['Kadavu Hospital', 'hospital', 4],
    ],
  ],
  [
    'SB',
    [
      ['Honiara Point Hospital', 'hospital', 6],
      ['Gizo Lagoon Hospital', 'hospital', 4],
      ['Tulagi Clinic', 'clinic', 3],
      ['Marau Aid Post', 'clinic', 1],
    ],
  ],
  [
    'VU',
    [
      ['Vila Harbour Hospital', 'hospital', 5],
      ['Tanna Health Centre', 'clinic', 3],
      ['Ambae Dispensary', 'clinic', 2],
      ['Erromango Aid Post', 'clinic', 1],
    ],
  ],
  ['TO', [['Tongatapu Clinic', 'clinic']]],
];

/**
 * Each row becomes country, scheme, name, type and, where known, level. The position in this list
 * sets the licence number and links levels to facilities, so a row put in the middle shifts the
 * licence numbers of those behind it.
 */
const PLACES = [
  ...PAPUA_NEW_GUINEA.map(place => ['PG', 'PNG_NHSS', ...place] as const),
  ...SAMOA.map(place => ['WS', 'WS_MOH', ...place] as const),
  ...ELSEWHERE.flatMap(([country, places]) => places.map(place => [country, 'UNIVERSAL', ...place] as const)),
];

/** Nobody works there in the sample: the authority decides about them. */
export const governedFacilities = PLACES.map(([countryCode, , name, organizationType], index) => {
  // True for a name that already occurred further up. Saint Mary Health Post stands at 21 and 22,
  // so only the one at 22 counts as second.
  const isSecond = PLACES.findIndex(place => place[2] === name) < index;
  // Ids come from names, so a repeated name needs its index added or both places would share one
  // id. The first keeps the plain name, which lets its id agree with other records made from that
  // name.
  const _id = sampleId('facility', isSecond ? `${name} ${index}` : name);
  return {
    _id,
    id: _id,
    facilityId: _id,
    name,
    organizationType,
    countryCode,
    organizationLicenseNumber: `LIC-${10_100 + index}`,
    hasBirthManagement: organizationType === 'hospital',
    isActive: true,
    createdAt: '2024-03-01T00:00:00.000Z',
  };
});

/**
 * Returns the first match, so of two places with one name only the earlier can be reached. The
 * name must match exactly, down to the curly apostrophe in Savai’i, because a miss gives undefined
 * and the caller fails on reading its id.
 */
const placeNamed = (name: string) => governedFacilities.find(each => each.name === name)!;

export function governedLevels() {
  const schemes = sampleSchemes();
  // The index counts places, not results. Places that are dropped below leave it untouched, so it
  // still points to the right facility: Saint Clare at 8 yields nothing and Rigo still reads 9.
  return PLACES.flatMap(([, schemeCode, name, , level], index) => {
    // Every scheme code used in the list of places must exist among the schemes, or reading its
    // levels throws.
    const scheme = schemes.find(each => each.schemeCode === schemeCode)!;
    const at = scheme.levels.find(each => each.levelValue === level);
    // A place without a level, or with one its scheme doesn't know, gets no record at all. The
    // empty array disappears in flatMap.
    if (!at) return [];
    // Compares the canonical tier and not the level number, since the schemes count in different
    // directions. A module included from tier 4 is enabled at tier 4 and disabled at tier 3.
    const states = MODULES.map(({ featureKey, includedFrom }) => [
      featureKey,
      at.canonicalTier >= includedFrom ? 'enabled' : 'disabled',
    ]);
    // The record takes the facility's own id, which is how levelHistory finds the level of a
    // place.
    return {
      _id: governedFacilities[index]!._id,
      version: 1,
      features: Object.fromEntries(states) as Record<string, string>,
      settings: {},
      levelScheme: schemeCode,
      serviceLevel: at.levelValue,
      levelCode: at.levelCode,
      levelLabel: at.label,
      schemeName: scheme.name,
      provisional: ['River Bend District Hospital', 'Tokarara Health Centre'].includes(name),
    };
  });
}

/**
 * Spread into a request to say who asked and when. The days count backwards, so 6 means six days
 * ago at 10:20.
 */
const by = (sample: Sample, days: number, email = 'director@rigo.example') => ({
  requestedByEmail: email,
  createdAt: sample.time(-days, 10, 20),
});

export const levelRequests = (sample: Sample) => {
  // Its fromLevel of 4 agrees with the level in the list of places, so this request is still
  // current.
  const rigo = placeNamed('Rigo District Hospital');
  // The list of places has this one at level 3, while its request says it asked from level 2. Keep
  // the two apart, or the case of an outdated request is lost.
  const tokarara = placeNamed('Tokarara Health Centre');
  return [
    {
      _id: sampleId('level request', 1),
      facilityId: rigo._id,
      facilityName: rigo.name,
      fromScheme: 'PNG_NHSS',
      fromLevel: 4,
      fromLabel: 'District hospital',
      toScheme: 'PNG_NHSS',
      toLevel: 5,
      toLabel: 'Provincial hospital',
      justification: 'The new surgical wing opened in October, with two surgeons and an anaesthetist.',
      status: 'pending',
      ...by(sample, 6),
    },
    {
      // It has moved since it asked.
      _id: sampleId('level request', 2),
      facilityId: tokarara._id,
      facilityName: tokarara.name,
      fromScheme: 'PNG_NHSS',
      fromLevel: 2,
      fromLabel: 'Community health post',
      toScheme: 'PNG_NHSS',
      toLevel: 4,
      toLabel: 'District hospital',
      justification: 'Twelve beds and a resident doctor since the middle of the year.',
      status: 'pending',
      ...by(sample, 40, 'office@tokarara.example'),
    },
  ];
};

/**
 * One request is open and one decided; only the decided one carries a decisionNote.
 */
export const featureRequests = (sample: Sample) => [
  {
    _id: sampleId('feature request', 1),
    facilityId: clinic._id,
    facilityName: clinic.name,
    featureKey: 'operating_theatres',
    featureLabel: 'Operating theatres',
    justification: 'A visiting surgeon would operate here on two days each month.',
    status: 'pending',
    ...by(sample, 3, 'office@waigani.example'),
  },
  {
    _id: sampleId('feature request', 2),
    facilityId: hilltop._id,
    facilityName: hilltop.name,
    featureKey: 'research',
    featureLabel: 'Research',
    justification: 'Takes part in the national malaria trial.',
    status: 'rejected',
    decisionNote: 'The trial unit of Harbour General Hospital follows these patients.',
    ...by(sample, 60, 'admin2@velto.example'),
  },
];

/**
 * The kind tells which field holds the wish: templateCode for a department, requestedLimit for a
 * limit. Both requests have the same creation time, so sorting by it alone doesn't fix their
 * order.
 */
export const departmentWishes = (sample: Sample) => [
  {
    _id: sampleId('department request', 1),
    kind: 'department',
    templateCode: 'PAED',
    facilityId: clinic._id,
    justification: 'A paediatrician works here three days a week; every second patient is a child.',
    status: 'pending',
    ...by(sample, 2, 'office@waigani.example'),
  },
  {
    _id: sampleId('department request', 2),
    kind: 'limit',
    requestedLimit: 9,
    facilityId: clinic._id,
    justification: 'Three clinics share the building from February.',
    status: 'pending',
    ...by(sample, 2, 'office@waigani.example'),
  },
];

export function plannedChanges(sample: Sample) {
  // Fields in more are spread last and would replace the common ones. The current label is fixed,
  // which fits because the three places used below are all listed at level 4.
  const change = (index: number, name: string, to: [level: number, label: string], more: object) => {
    const { _id: facilityId } = placeNamed(name);
    return {
      _id: sampleId('level change', index),
      facilityId,
      facilityName: name,
      currentLabel: 'District hospital',
      toScheme: 'PNG_NHSS',
      toLevel: to[0],
      toLabel: to[1],
      source: 'import',
      createdByEmail: 'platform@velto.example',
      createdAt: sample.time(-20, 11),
      ...more,
    };
  };
  // Covers a change still to come, one that failed and one that was called off. They were created
  // 20 days ago, so an effective date further back than that would lie before the change itself.
  return [
    change(1, 'Bogia District Hospital', [5, 'Provincial hospital'], {
      reason: 'Ministry gazette 2026/14',
      effectiveFrom: sample.time(31),
      status: 'scheduled',
    }),
    change(2, 'Kaintiba District Hospital', [3, 'Health centre'], {
      reason: 'Ministry gazette 2025/31',
      effectiveFrom: sample.time(-12),
      status: 'failed',
      failureReason: 'The scheme was inactive on that day',
    }),
    change(3, 'Finschhafen District Hospital', [5, 'Provincial hospital'], {
      reason: 'Ministry gazette 2025/31',
      effectiveFrom: sample.time(-5),
      status: 'cancelled',
      cancelReason: 'The new theatre opens later',
    }),
  ];
}

/**
 * The first fourteen places get a day each, from 400 days ago to 387 days ago. Saint Clare is
 * among them without a level, so its toLabel stays undefined.
 */
export const levelHistory = (sample: Sample) =>
  governedFacilities.slice(0, 14).map((place, index) => ({
    _id: sampleId('level history', index),
    facilityId: place._id,
    facilityName: place.name,
    fromLabel: undefined,
    toLabel: governedLevels().find(each => each._id === place._id)?.levelLabel,
    reason: 'Ministry gazette 2024/02',
    source: 'import',
    createdByEmail: 'platform@velto.example',
    createdAt: sample.time(-400 + index, 9),
  }));

/** Refused requests, and some that would be refused where departments are only watched so far. */
export function gateEvents(sample: Sample) {
  // The index gives both the id and the time. Index 20 falls three days ago at 8:20, since 20 % 6
  // is 2; an index of 60 or more would no longer be a minute of that hour.
  const event = (
    index: number,
    name: string,
    [featureKey, route, code]: [string, string, string],
    more: object = {},
  ) => ({
    _id: sampleId('gate event', index),
    facilityId: placeNamed(name)._id,
    featureKey,
    route,
    code,
    lastUserEmail: 'office@clinic.example',
    createdAt: sample.time(-1 - (index % 6), 8, index),
    ...more,
  });
  // The groups start at 0, 20 and 40 so that their indexes, and with them the ids, don't overlap.
  // A group may grow to twenty events before it runs into the next.
  return [
    ...Array.from({ length: 9 }, (_, index) =>
      event(index, 'Gerehu Family Clinic', [
        'operating_theatres',
        'POST /theatre-bookings',
        'FEATURE_DISABLED',
      ]),
    ),
    ...Array.from({ length: 4 }, (_, index) =>
      event(20 + index, 'Tokarara Health Centre', ['beds', 'POST /beds', 'FEATURE_READ_ONLY'], {
        kind: 'sync',
      }),
    ),
    ...Array.from({ length: 5 }, (_, index) =>
      event(
        40 + index,
        'Savai’i District Hospital',
        ['department:ICU', 'POST /departments/workspace/enrolments', 'DEPARTMENT_DISABLED'],
        { outcome: 'would_block', area: 'departments' },
      ),
    ),
  ];
}
