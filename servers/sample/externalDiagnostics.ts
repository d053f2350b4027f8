/*
 * Builds the sample data for tests and pictures ordered from elsewhere: providers, their price
 * lists, orders, the messages that carry them, results that could not be matched, and the requests
 * of a smaller hospital. Later steps read earlier tables back from the sample by name. Orders need
 * the catalogue, providers, patients, encounters and external criticals, while messages and
 * unmatched results need the orders. States are mostly dealt out by an order's place in the list,
 * so that each one shows up regularly.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour, hilltop } from './facilities';
import type { Patient } from './patients';
import { hoursAfter, soFar } from './soFar';
import { studyIdsOf } from './studies';

/**
 * The ids here are also the keys of OFFERS, so change both together or a provider loses its
 * catalogue. The three differ on purpose in type, endpoints and way of signing in, which gives a
 * screen one example of each.
 */
export const diagnosticsProviders = (): object[] => [
  {
    _id: 'pacific-path',
    id: 'pacific-path',
    facilityId: harbour._id,
    name: 'Pacific Pathology',
    providerType: 'lab',
    status: 'active',
    veltoConnected: true,
    veltoFacilityId: 'velto-lab-1',
    veltoLabName: 'Pacific Pathology, Port Moresby',
    contactName: 'Ivy Lohia',
    contactPhone: '+675 321 4400',
    endpoints: [],
    authType: 'none',
  },
  {
    _id: 'port-imaging',
    id: 'port-imaging',
    facilityId: harbour._id,
    name: 'Port Imaging Centre',
    providerType: 'imaging',
    status: 'active',
    veltoConnected: false,
    contactEmail: 'desk@port-imaging.example',
    endpoints: [{ domain: 'imaging', transport: 'rest', baseUrl: 'https://port-imaging.example/api' }],
    authType: 'api_key',
    secrets: { secret: 'kept by the server' },
  },
  {
    _id: 'highlands',
    id: 'highlands',
    facilityId: harbour._id,
    name: 'Highlands Diagnostics',
    providerType: 'both',
    status: 'active',
    veltoConnected: false,
    notes: 'Answers on paper until their interface is mended',
    endpoints: [{ domain: 'lab', transport: 'fhir', baseUrl: 'https://highlands.example/fhir' }],
    authType: 'basic',
    secrets: { username: 'harbour', secret: 'kept by the server' },
  },
];

/**
 * The index signature lets rows carry further fields, such as specimenType, which then read as
 * unknown. The standard code is optional because unmapped rows have none.
 */
export interface CatalogRow {
  _id: string;
  id: string;
  providerId: string;
  name: string;
  domain: 'lab' | 'imaging';
  localCode: string;
  price?: number;
  standardSystem?: string;
  standardCode?: string;
  mappingStatus: 'mapped' | 'unmapped' | 'review';
  aoeRequired: boolean;
  aoeQuestions?: string[];
  [more: string]: unknown;
}

/** What tests and pictures are called where everybody has to understand it. */
export const STANDARD_CODES: [system: string, code: string, name: string][] = [
  ['LOINC', '3016-3', 'Thyroid function'],
  ['LOINC', '4548-4', 'HbA1c'],
  ['LOINC', '57698-3', 'Lipid profile'],
  ['LOINC', '22637-3', 'Histology of a biopsy'],
  ['LOINC', '1989-3', 'Vitamin D'],
  ['LOINC', '2276-4', 'Ferritin'],
  ['LOINC', '2857-1', 'Prostate antigen'],
  ['LOINC', '14979-9', 'Clotting time'],
  ['DICOM', 'MR', 'MRI of the brain'],
  ['DICOM', 'MG', 'Mammography'],
  ['DICOM', 'CT', 'CT of the abdomen'],
  ['DICOM', 'PT', 'PET scan'],
];
/**
 * Ignores case and outer spaces but needs the whole name: ' hba1c ' finds 4548-4, while 'MRI'
 * alone finds nothing and gives undefined.
 */
export const standardFor = (name: string) =>
  STANDARD_CODES.find(([, , known]) => known.toLowerCase() === name.trim().toLowerCase());

/**
 * Leaving out the fourth element means nothing is asked. Its mere presence sets aoeRequired in
 * providerCatalog, so an empty list would still count as required.
 */
type Offer = [name: string, localCode: string, price: number, questions?: string[]];

/**
 * The keys mapped, review and unmapped are written into the rows as mappingStatus, so they are
 * data and not just names. Orders draw on mapped offers alone, which is why each provider needs at
 * least one.
 */
const OFFERS: Record<string, { mapped: Offer[]; review?: Offer[]; unmapped?: Offer[] }> = {
  'pacific-path': {
    mapped: [
      ['Thyroid function', 'TFT', 45],
      ['HbA1c', 'HBA1C', 30],
      ['Lipid profile', 'LIPID', 38, ['Fasting for how many hours?']],
      ['Histology of a biopsy', 'HISTO', 160, ['Site of the biopsy', 'Clinical question']],
    ],
    review: [['Vitamin D', 'VITD', 52]],
    unmapped: [
      ['Heavy metals in urine', 'HMET-U', 140],
      ['Snake venom detection', 'SVDK', 210],
    ],
  },
  'port-imaging': {
    mapped: [
      ['MRI of the brain', 'MRBRAIN', 900, ['Implants or pacemaker?']],
      ['Mammography', 'MAMMO', 180],
    ],
    unmapped: [['Joint MRI with contrast', 'MRJC', 1_100]],
  },
  highlands: {
    mapped: [
      ['Ferritin', 'FERR', 28],
      ['Clotting time', 'PTINR', 22],
      ['CT of the abdomen', 'CTABD', 520],
    ],
    review: [['Prostate antigen', 'PSA', 36]],
  },
};

/**
 * Unfolds provider, then status, then offer into one flat list, 14 rows with the present offers.
 */
export const providerCatalog = (): object[] =>
  Object.entries(OFFERS).flatMap(([providerId, offers]) =>
    Object.entries(offers).flatMap(([mappingStatus, rows]) =>
      rows.map(([name, localCode, price, aoeQuestions]) => {
        // Built from provider and local code instead of position, so offers can be reordered
        // without changing ids. A local code must not occur twice within one provider.
        const _id = sampleId('catalogue item', `${providerId} ${localCode}`);
        // Rows under review do get a code, as a proposal to be confirmed: 'Vitamin D' receives
        // 1989-3. The empty list keeps the destructuring from throwing when no name matches, and
        // both fields stay undefined.
        const [standardSystem, standardCode] = mappingStatus === 'unmapped' ? [] : (standardFor(name) ?? []);
        // Read from the name, and case matters: 'CT of the abdomen' is imaging, 'Clotting time' is
        // not. A new picture whose name holds none of the three words would be filed as lab.
        const domain = /MRI|CT|Mammo/.test(name) ? 'imaging' : 'lab';
        return {
          _id,
          id: _id,
          providerId,
          facilityId: harbour._id,
          name,
          domain,
          localCode,
          price,
          standardSystem,
          standardCode,
          mappingStatus,
          aoeRequired: aoeQuestions !== undefined,
          aoeQuestions,
          ...(domain === 'lab' && { specimenType: /urine/.test(name) ? 'Urine' : 'Blood' }),
        };
      }),
    ),
  );

/**
 * Keyed by the catalogue's local code. The flag is not worked out from the value, so the two must
 * be kept in step by hand: 8.9 lies above 5.9 and carries 'HH'. Tests not listed here are answered
 * 'Negative' without a unit.
 */
const RESULTS: Record<string, [value: string, unit: string, range: string, flag: string]> = {
  TFT: ['2.4', 'mIU/L', '0.4 - 4.0', 'N'],
  HBA1C: ['8.9', '%', '4.0 - 5.9', 'HH'],
  LIPID: ['6.2', 'mmol/L', '< 5.2', 'H'],
  FERR: ['9', 'µg/L', '15 - 150', 'L'],
  PTINR: ['1.1', '', '0.8 - 1.2', 'N'],
};

/**
 * Dealt out by index, with repeats as weights: 3 of every 7 orders are resulted. Index 9 gives 9 %
 * 7 = 2, the first 'resulted'.
 */
const STATES = 'ordered in_progress resulted resulted resulted cancelled pending_acceptance'.split(' ');

/** Orders of the last weeks to all three providers, in every state. */
export function diagnosticOrders(sample: Sample): object[] {
  const dice = sample.dice('diagnostic orders');
  const catalogue = sample
    .rows<CatalogRow>('ehr/provider-catalog')
    .filter(each => each.mappingStatus === 'mapped');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // A Map keeps the order of insertion, and the end of this function relies on that when it takes
  // the first provider.
  const providers = new Map(
    sample.rows<{ name: string }>('ehr/diagnostic-providers').map(each => [each._id, each.name]),
  );
  // The dice are rolled last, so only recent stays at this facility use up a roll. The cut to 60
  // comes after the filter and bounds the index at 59.
  const orders = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.facilityId === harbour._id && stay.startedAt > sample.time(-30) && dice.chance(0.25))
    .slice(0, 60)
    .map((stay, index) => {
      const _id = sampleId('diagnostic order', index);
      const providerId = dice.pick([...providers.keys()]);
      const status = STATES[index % STATES.length]!;
      const createdAt = hoursAfter(stay.startedAt, 2);
      // Between 3 and 42 hours after the stay began, so at least one hour after the order. It is
      // drawn for every order but stored only on resulted ones.
      const resultedAt = hoursAfter(stay.startedAt, 2 + dice.int(1, 40));
      const offered = catalogue.filter(each => each.providerId === providerId);
      // The first test guarantees one item per order and the dice add others. With index 9 and
      // four offers, place 1 is certain and each other place has a chance of 0.3.
      const chosen = offered.filter((_, place) => place === index % offered.length || dice.chance(0.3));
      // Inside this object the spread for resulted orders must stay below the plain updatedAt,
      // since the later value wins.
      return {
        _id,
        id: _id,
        placerOrderNumber: `PLC-${String(1_000 + index)}`,
        providerId,
        status,
        providerName: providers.get(providerId),
        patientId: stay.patientId,
        patientName: patients.get(stay.patientId)?.fullName,
        priority: dice.pick(['routine', 'routine', 'urgent', 'stat']),
        doctorId: stay.doctorId,
        orderingClinicianName: stay.doctorName,
        facilityId: stay.facilityId,
        consentConfirmed: true,
        consentConfirmedAt: createdAt,
        createdAt,
        updatedAt: createdAt,
        ...(status === 'resulted' && { resultedAt, updatedAt: resultedAt }),
        items: chosen.map((item, place) => {
          const [value, unit, referenceRange, flag] = RESULTS[item.localCode] ?? [];
          const isImaging = item.domain === 'imaging';
          // The study ids are taken from the order, not from the item, so pictures in one order
          // are looked up by the same key.
          const findings = { reportText: 'No abnormality seen.', ...studyIdsOf(_id) };
          // The filler number leaves one digit for the place: index 12, place 1 gives A70121. It
          // stays unique while an order has no more than ten items.
          return {
            id: `${_id}-${place}`,
            name: item.name,
            domain: item.domain,
            localCode: item.localCode,
            standardSystem: item.standardSystem,
            standardCode: item.standardCode,
            price: item.price,
            status,
            ...(status === 'resulted' && {
              fillerOrderNumber: `A${String(70_000 + index * 10 + place)}`,
              result: {
                ...(isImaging ? findings : { value: value ?? 'Negative', unit, referenceRange, flag }),
                verifiedBy: 'Ivy Lohia',
              },
            }),
          };
        }),
      };
    });
  // Orders behind critical results all go to the first provider. With no provider rows there would
  // be no entry to unpack and the call would throw.
  return [...orders, ...ordersOfCriticals(sample, [...providers][0]!)];
}

/**
 * Fields not named here, such as domain or patientId, come through as unknown and are copied on
 * unchecked.
 */
interface ExternalCritical extends Record<string, unknown> {
  _id: string;
  name: string;
  value: string;
  unit: string;
  resultedAt: string;
}

/** Whoever opens a critical result of an outside laboratory finds what was ordered there. */
const ordersOfCriticals = (sample: Sample, [providerId, providerName]: readonly [string, string]): object[] =>
  sample.rows<ExternalCritical>('ehr/external-criticals').map(critical => {
    const { _id: itemId, name, value, unit, domain, resultedAt, placerOrderNumber } = critical;
    const { patientId, patientName, doctorId, facilityId } = critical;
    // The order's id is derived from the critical's id, and the critical's own id becomes the
    // item's id, so one leads to the other without a lookup.
    const _id = sampleId('diagnostic order', itemId);
    // Counted backwards from the result: one that came at 14:00 was ordered at 10:00.
    const createdAt = hoursAfter(resultedAt, -4);
    const result = { value, unit, referenceRange: '0 - 0.04', flag: 'critical', verifiedBy: 'Ivy Lohia' };
    return {
      _id,
      id: _id,
      placerOrderNumber,
      providerId,
      providerName,
      status: 'resulted',
      patientId,
      patientName,
      priority: 'stat',
      doctorId,
      facilityId,
      consentConfirmed: true,
      consentConfirmedAt: createdAt,
      createdAt,
      updatedAt: resultedAt,
      resultedAt,
      items: [{ id: itemId, name, domain, status: 'resulted', result }],
    };
  });

/**
 * Only the fields that the next two functions read. The order rows carry many more.
 */
interface Order {
  _id: string;
  providerName: string;
  placerOrderNumber: string;
  items: { domain: string }[];
  createdAt: string;
  facilityId: string;
}

export const outboundMessages = (sample: Sample): object[] =>
  sample.rows<Order>('ehr/diagnostic-orders').map((order, index) => {
    const _id = sampleId('outbound message', order._id);
    // Failure is tested first and wins where both rhythms meet, as at index 58 (58 % 9 = 4 and 58
    // % 13 = 6). Otherwise indexes 4, 13 and 22 fail, and 6, 19 and 32 are pending.
    const status = index % 9 === 4 ? 'failed' : index % 13 === 6 ? 'pending' : 'sent';
    // A failed message has used up all five attempts, the others count one. Only a sent message
    // has sentAt. The domain is that of the first item and stays undefined for an order without
    // items.
    return {
      _id,
      id: _id,
      orderId: order._id,
      providerName: order.providerName,
      status,
      domain: order.items[0]?.domain,
      placerOrderNumber: order.placerOrderNumber,
      itemCount: order.items.length,
      attempts: status === 'failed' ? 5 : 1,
      maxAttempts: 5,
      ...(status === 'sent' && { sentAt: order.createdAt }),
      ...(status === 'failed' && { lastError: 'The provider did not answer within 30 seconds (504)' }),
      facilityId: order.facilityId,
      createdAt: order.createdAt,
    };
  });

/** Results that fit nothing: a number with two digits changed places, another patient, a test nobody ordered. */
export const reconciliationEntries = (sample: Sample): object[] => {
  // Three orders for three reasons, paired by position. Taking more orders would need more
  // reasons, or the extra entries would have none.
  const waiting = sample.rows<Order>('ehr/diagnostic-orders').slice(0, 3);
  const reasons = ['unmatched_order', 'patient_mismatch', 'unmatched_items'];
  return waiting.map((order, index) => {
    const _id = sampleId('reconciliation', index);
    // Orders made from encounters are numbered from PLC-1000 upwards, so PLC-0001 matches none of
    // them. The other two entries keep a real number and fail for their own reason: the second
    // also claims a different patient.
    const placerOrderNumber = index === 0 ? 'PLC-0001' : order.placerOrderNumber;
    return {
      _id,
      id: _id,
      status: 'pending',
      reason: reasons[index],
      placerOrderNumber,
      fillerOrderNumber: `A9${index}031`,
      facilityId: harbour._id,
      createdAt: soFar(sample.time(-index, 7, 20)),
      ...(index === 1 && { claimedPatientId: 'VEL-900001' }),
      payload: {
        results: [
          { name: 'Ferritin', localCode: 'FERR', value: '11', unit: 'µg/L', flag: 'L' },
          { name: 'HbA1c', localCode: 'HBA1C', value: '5.4', unit: '%', flag: 'N' },
        ],
      },
    };
  });
};

/**
 * Eleven entries dealt out by index, with repeats as weights. The 44 items of portalItems make
 * four full rounds.
 */
const PORTAL_STATES =
  'new new new accepted scheduled scheduled in_progress resulted resulted rejected no_show'.split(' ');
/**
 * Each picture keeps its own note, so a complaint goes with its modality. Five pictures against
 * eleven states share no factor, so no pairing of the two list positions repeats within 44 items.
 */
const PORTAL_PICTURES: [modality: string, notes: string][] = [
  ['ct_scan', 'Headache for two weeks, worse in the morning'],
  ['mri', 'Weakness of the left leg'],
  ['x_ray', 'Cough and fever, tuberculosis?'],
  ['ultrasound', 'Pain in the right upper belly after meals'],
  ['mammography', 'Lump in the left breast'],
];

/** What the small hospital orders from the large one's imaging department. */
export function portalItems(sample: Sample): object[] {
  // The patients belong to the ordering hospital, but the items are filed under the large one that
  // does the work.
  const patients = sample.rows<Patient>('ehr/patients').filter(each => each.facilityId === hilltop._id);
  return patients.slice(0, 44).map((patient, index) => {
    const _id = sampleId('portal item', index);
    const status = PORTAL_STATES[index % PORTAL_STATES.length]!;
    const [modality, notes] = PORTAL_PICTURES[index % PORTAL_PICTURES.length]!;
    // The index also serves as the minute, which works because it ends at 43. Index 25 gives one
    // day back at 08:25.
    const createdAt = soFar(sample.time(-(index % 12), 8, index));
    // New, accepted and rejected requests have no appointment. A scheduled one lies today or up to
    // two days ahead: index 4 gives tomorrow at 13. The rest took place yesterday between 9 and
    // 14, before the result at 15.
    const hasTime = ['scheduled', 'in_progress', 'resulted', 'no_show'].includes(status);
    const isDone = status === 'resulted';
    // Here patientId holds the patient's mrn, not the row's _id as in diagnosticOrders. The
    // timeline has just its opening entry, whatever the status.
    return {
      _id,
      id: _id,
      itemId: _id,
      orderId: sampleId('portal order', index),
      status,
      itemStatus: status,
      patientName: patient.fullName,
      patientId: patient.mrn,
      requestNumber: `HT-${String(600 + index)}`,
      modality,
      notes,
      priority: ['routine', 'urgent', 'routine', 'stat'][index % 4],
      referringDoctorName: 'Paul Gande',
      facilityId: harbour._id,
      createdAt,
      ...(hasTime && {
        scheduledAt: sample.time(status === 'scheduled' ? index % 3 : -1, 9 + (index % 6)),
        roomLabel: 'Scan room',
      }),
      ...(isDone && {
        findings: 'No abnormality seen.',
        impression: 'Normal examination.',
        resultFlag: 'N',
        verifiedBy: 'Samuel Tau',
        resultedAt: sample.time(-1, 15),
        dispatched: index % 2 === 0,
        ...studyIdsOf(_id),
      }),
      timeline: [{ status: 'new', at: createdAt, note: 'Ordered at Hilltop District Hospital' }],
    };
  });
}
