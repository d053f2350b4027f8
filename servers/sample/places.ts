/*
 * Lays out the sample hospital as fixed lists: departments, the wards that belong to them and the
 * beds in the wards. Everything is built once while the module loads, and each list needs the one
 * before it: `ward` looks up its department by name, and `bedPlaces` counts through the wards. The
 * order of declarations therefore cannot be changed freely. Identifiers come from codes, so a
 * changed code gives a new identifier.
 */
import { twoDigits } from '#core/kit/words';
import { sampleId } from '../kit/sample';
import { harbour, hilltop } from './facilities';

export interface Department {
  _id: string;
  id: string;
  name: string;
  /**
   * Not set by `department`; an entry that has any has to add them itself.
   */
  formerNames?: readonly string[];
  code: string;
  description: string;
  status: string;
  careSetting: string;
  specialtyModule: string;
  facilityId: string;
  acceptsConsultations: boolean;
  /**
   * Holds what only some departments have, such as `confidential` or `stateReason`, and fields
   * like `templateCode`.
   */
  [more: string]: unknown;
}

const department = (
  name: string,
  code: string,
  careSetting: string,
  specialtyModule: string,
  facility = harbour,
): Department => {
  // The facility's name is part of the key because both facilities have an OPD and a MED; by code
  // alone they would share one identifier.
  const _id = sampleId(`department ${facility.name}`, code);
  return {
    _id,
    id: _id,
    name,
    code,
    description: `${name} at ${facility.name}`,
    status: 'active',
    state: 'enabled',
    careSetting,
    specialtyModule,
    templateCode: code,
    facilityId: facility._id,
    acceptsConsultations: true,
    requiredIntakeForms: [],
    optionalIntakeForms: [],
    createdAt: '2023-02-01T00:00:00.000Z',
  };
};

const INPATIENT = 'Inpatient';
const OUTPATIENT = 'Outpatient';
const SUPPORT = 'Diagnostic & Support';

/** Not every department takes new patients. */
const inState = (made: Department, state: string, stateReason?: string): Department => ({
  ...made,
  state,
  stateReason,
  status: state === 'disabled' ? 'inactive' : 'active',
});

/**
 * The first entry is also what `departmentNamed` falls back to, so it should stay a department
 * that is in use. Extra fields have to follow the spread, or the defaults would win. Only
 * "disabled" makes a department inactive: those in "locked_on" and "read_only" keep the status
 * active.
 */
export const departments: Department[] = [
  {
    ...department('Outpatients', 'OPD', OUTPATIENT, 'general'),
    headOfDepartmentId: sampleId('ehr user', 'department'),
  },
  department('Emergency', 'ED', INPATIENT, 'emergency'),
  {
    ...department('Internal Medicine', 'MED', INPATIENT, 'general'),
    headOfDepartmentId: sampleId('ehr user', 'doctor'),
  },
  department('Surgery', 'SUR', INPATIENT, 'surgery'),
  department('Paediatrics', 'PAED', INPATIENT, 'pediatrics'),
  department('Obstetrics & Gynaecology', 'OBG', INPATIENT, 'obstetrics'),
  inState(department('Intensive Care', 'ICU', INPATIENT, 'icu'), 'locked_on'),
  department('Radiology', 'RAD', SUPPORT, 'generic'),
  department('Dental', 'DENT', OUTPATIENT, 'dental'),
  department('Eye Clinic', 'EYE', OUTPATIENT, 'ophthalmology'),
  department('Cancer Clinic', 'ONC', OUTPATIENT, 'oncology'),
  department('Ear, Nose & Throat', 'ENT', OUTPATIENT, 'ent'),
  department('Mental Health', 'PSY', OUTPATIENT, 'psychiatry'),
  { ...department('Sexual Health Clinic', 'STI', OUTPATIENT, 'sti'), confidential: true },
  { ...department('ART Clinic', 'ART', OUTPATIENT, 'hiv_care'), confidential: true },
  department('Newborn Unit', 'NEO', INPATIENT, 'neonatal'),
  inState(
    department("Women's Clinic", 'GYN', OUTPATIENT, 'gynecology'),
    'read_only',
    'Moves to Obstetrics & Gynaecology',
  ),
  {
    // Its own, outside the catalogue.
    ...inState(
      department('Leprosy Clinic', 'LEP', OUTPATIENT, 'generic'),
      'disabled',
      'No patients since 2024',
    ),
    templateCode: undefined,
  },
  department('Outpatients', 'OPD', OUTPATIENT, 'general', hilltop),
  department('Internal Medicine', 'MED', INPATIENT, 'general', hilltop),
];

/**
 * Names repeat between facilities, so both name and facility have to match; without a facility,
 * `harbour` is meant. An unknown name gives the first department, even if another facility was
 * asked for.
 */
export const departmentNamed = (name: string, facilityId = harbour._id): Department =>
  departments.find(each => each.name === name && each.facilityId === facilityId) ?? departments[0]!;

export interface Ward {
  _id: string;
  id: string;
  name: string;
  code: string;
  type: string;
  /**
   * Also the single entry of `departmentIds`; a change to one has to be made to both.
   */
  departmentId: string;
  departmentIds: string[];
  /**
   * The number of beds `bedPlaces` makes for the ward.
   */
  capacity: number;
  floor: string;
  building: string;
  genderPolicy: string;
  status: string;
  isActive: boolean;
  facilityId: string;
  [more: string]: unknown;
}

/**
 * `from` is a department's name, not its code, and has to be spelt as in `departments`; otherwise
 * the ward falls to the first department.
 */
const ward = (
  name: string,
  code: string,
  type: string,
  from: string,
  capacity: number,
  [floor, building]: [string, string],
  genderPolicy = 'mixed',
): Ward => {
  // Unlike a department's, this key has no facility, since all wards are in `harbour`; codes have
  // to be unique among the wards.
  const _id = sampleId('ward', code);
  const { _id: departmentId } = departmentNamed(from);
  return {
    _id,
    id: _id,
    name,
    code,
    type,
    departmentId,
    departmentIds: [departmentId],
    capacity,
    floor,
    building,
    genderPolicy,
    status: 'active',
    isActive: true,
    facilityId: harbour._id,
    createdAt: '2023-02-01T00:00:00.000Z',
  };
};

const MAIN = 'Main Building';
const EAST = 'East Wing';

/**
 * The order and the capacities fix each bed's place in `bedPlaces`: Medical Ward has 0 to 39,
 * Women's Ward 40 to 79, and all wards together 400. A larger ward shifts the beds of those behind
 * it.
 */
export const wards: Ward[] = [
  ward('Medical Ward', 'MW', 'general', 'Internal Medicine', 40, ['Floor 2', MAIN]),
  ward("Women's Ward", 'WW', 'general', 'Internal Medicine', 40, ['Floor 2', MAIN], 'female_only'),
  ward("Men's Ward", 'MEN', 'general', 'Internal Medicine', 40, ['Floor 2', EAST], 'male_only'),
  ward('Surgical Ward', 'SW', 'surgical', 'Surgery', 48, ['Floor 3', MAIN]),
  ward('Orthopaedic Ward', 'OW', 'surgical', 'Surgery', 36, ['Floor 3', EAST]),
  ward("Children's Ward", 'CW', 'pediatric', 'Paediatrics', 44, ['Floor 1', EAST]),
  ward('Maternity Ward', 'MAT', 'maternity', 'Obstetrics & Gynaecology', 44, ['Floor 1', EAST]),
  ward('Special Care Nursery', 'NIC', 'nicu', 'Paediatrics', 16, ['Floor 1', EAST]),
  ward('Intensive Care Unit', 'ICU', 'icu', 'Intensive Care', 16, ['Floor 1', MAIN]),
  ward('High Dependency Unit', 'HDU', 'hdu', 'Intensive Care', 16, ['Floor 1', MAIN]),
  ward('Isolation Ward', 'ISO', 'isolation', 'Internal Medicine', 24, ['Ground', 'North House']),
  ward('Emergency Department', 'ED', 'emergency', 'Emergency', 36, ['Ground', MAIN]),
];

/** Every bed of the hospital in the order of its wards. */
export const bedPlaces = wards.flatMap(place =>
  Array.from({ length: place.capacity }, (_, index) => ({
    _id: sampleId('bed', `${place.code}-${index + 1}`),
    bedNumber: `${place.code}-${twoDigits(index + 1)}`,
    ward: place,
    index,
  })),
);
/**
 * Derived from the list, so it follows a change there. `ward` is the ward object itself, shared by
 * all its beds, and `index` counts from 0 within the ward while the bed number counts from 1.
 */
export type BedPlace = (typeof bedPlaces)[number];
