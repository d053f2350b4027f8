/*
 * Makes body maps of injuries, burns and planned surgery for recent encounters. The diagnosis code
 * chooses the contents, the marks are placed on the figure for the patient's age, and the `assess`
 * function passed in supplies further fields from the assembled map. Versions of one map form a
 * chain: storing one returns its id, which the next version carries as supersedesId.
 */
import {
  bodyFigureGeometry,
  normalisedPoint,
  shapeCentroid,
} from '#areas/patients/services/bodyFigureGeometry';
import type { BodyMap, BodyMark, BurnRegion } from '#areas/patients/services/bodyMap';
import { ageBandFromDob, figureForAgeBand } from '#areas/patients/services/bodyRegions';
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import type { Patient } from './patients';
import { hoursAfter } from './soFar';

/** What the server keeps of one version. */
export interface StoredBodyMap extends Omit<BodyMap, 'id' | 'theatreBooking' | 'isLatest'> {
  _id: string;
  patientId: string;
  facilityId: string;
  removed?: { reason: string; by: string; at: string };
}

type MapFields = Partial<StoredBodyMap> & Pick<StoredBodyMap, 'kind'>;

const ENCOUNTER_TYPES = { IPD: 'inpatient', OPD: 'outpatient', ED: 'emergency' } as const;
const HOUR = 3_600_000;

/** `right` and `down` from the middle of its region. */
const mark = (regionId: string, right: number, down: number, type: string, more: Partial<BodyMark> = {}) => ({
  id: `${regionId}-${type}`,
  view: regionId.endsWith('back') ? ('back' as const) : ('front' as const),
  regionId,
  x: right,
  y: down,
  type,
  ...more,
});

/**
 * Offsets are shares of the figure's width and height, so 0.02 lies a fiftieth of the height below
 * the middle. The sutured version spreads this object and so keeps the same mark id.
 */
const WOUND = mark('left_forearm_front', 0, 0.02, 'laceration', {
  lengthCm: 4.5,
  notes: 'Clean edges, glass removed',
});
const BRUISE = mark('right_thigh_front', -0.02, 0, 'contusion', { lengthCm: 9, widthCm: 6 });

/** By the illness for which somebody is here; the first version is two hours older than the second. */
const MAPS: Record<string, MapFields[]> = {
  'T14.1': [
    { kind: 'injury', marks: [WOUND] },
    {
      kind: 'injury',
      marks: [
        { ...WOUND, notes: 'Sutured, 6 stitches' },
        mark('head_front', -0.03, -0.03, 'abrasion', { lengthCm: 2 }),
      ],
      notes: 'Fell through a window',
    },
  ],
  'S52.5': [{ kind: 'injury', marks: [mark('right_forearm_front', 0, 0.04, 'fracture'), BRUISE] }],
  'S82.2': [{ kind: 'injury', marks: [mark('left_leg_front', 0, -0.02, 'fracture'), BRUISE] }],
  'K35.8': [{ kind: 'surgical', marks: [mark('anterior_trunk', -0.06, 0.13, 'planned_site')] }],
};

/** A kettle of hot water, the commonest burn of small children. */
const SCALD: BurnRegion[] = [
  { regionId: 'anterior_trunk', depth: 'superficial_partial', fraction: 0.5 },
  { regionId: 'left_upper_arm_front', depth: 'deep_partial', fraction: 1 },
  { regionId: 'left_forearm_front', depth: 'superficial_partial', fraction: 0.5 },
];

/** The mark on the figure of that patient's age. */
function placed(marks: BodyMark[] | null | undefined, patient: Patient): BodyMark[] | undefined {
  const figure = figureForAgeBand(ageBandFromDob(patient.dateOfBirth));
  // Burn maps have no marks and get undefined here.
  return marks?.map(each => {
    const geometry = bodyFigureGeometry(figure, each.view);
    // The regionId must name a shape of this figure in this view.
    const middle = shapeCentroid(geometry.shapes.find(shape => shape.regionId === each.regionId)!);
    // With a width of 200 and a middle at 60, an offset of -0.03 gives 60 - 6 = 54.
    const x = middle.x + each.x * geometry.width;
    // The point is spread last to replace the offsets. Copying leaves shared marks such as BRUISE
    // unchanged for the next patient.
    return { ...each, ...normalisedPoint(geometry, { x, y: middle.y + each.y * geometry.height }) };
  });
}

export function bodyMaps(sample: Sample, assess: (map: StoredBodyMap, patient: Patient) => object): object[] {
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // The lookup in MAPS further down relies on this filter having dropped codes without an entry.
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.startedAt > sample.time(-60) && MAPS[each.icdCode]);
  const rows: StoredBodyMap[] = [];
  const add = (stay: Encounter, fields: MapFields, hours: number, supersedesId?: string) => {
    const _id = sampleId('body map', rows.length);
    const patient = patients.get(stay.patientId)!;
    const recordedAt = hoursAfter(stay.startedAt, hours);
    // The placed marks must follow the spread of `fields`, or the raw offsets would be stored.
    const map: StoredBodyMap = {
      _id,
      ...fields,
      marks: placed(fields.marks, patient),
      supersedesId,
      patientId: stay.patientId,
      facilityId: stay.facilityId,
      encounterId: stay._id,
      encounterType: ENCOUNTER_TYPES[stay.type],
      recordedAt,
      recordedByName: stay.doctorName,
      recordedByRole: 'doctor',
    };
    // Fields from `assess` win over those of the same name in the map.
    rows.push({ ...map, ...assess(map, patient) });
    return _id;
  };
  for (const stay of stays) {
    // Starts empty for each stay, so a first version supersedes nothing and no chain runs from one
    // stay into another.
    let former: string | undefined;
    // Versions 0 and 1 are recorded 1 and 3 hours after the start of the stay.
    for (const [version, fields] of MAPS[stay.icdCode]!.entries())
      former = add(stay, fields, 1 + version * 2, former);
  }
  // Picks from the stays already mapped above, so these have another map as well. No former id is
  // passed, so the burn map stands alone; the burn itself is put one hour before the stay began.
  for (const stay of stays.filter(each => each.type === 'ED').slice(0, 6)) {
    const burnTime = new Date(Date.parse(stay.startedAt) - HOUR).toISOString();
    add(stay, { kind: 'burn', burnRegions: SCALD, burnTime, weightKg: 18, notes: 'Scald from a kettle' }, 4);
  }
  return rows;
}
