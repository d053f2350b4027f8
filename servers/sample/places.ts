import { sampleId } from '../kit/sample';
import { harbour, hilltop } from './facilities';

export interface Department {
  _id: string;
  id: string;
  name: string;
  code: string;
  description: string;
  status: string;
  careSetting: string;
  specialtyModule: string;
  facilityId: string;
  acceptsConsultations: boolean;
  [more: string]: unknown;
}

const department = (
  name: string,
  code: string,
  careSetting: string,
  specialtyModule: string,
  facility = harbour,
): Department => {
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

export const departments: Department[] = [
  department('Outpatients', 'OPD', 'outpatient', 'general'),
  department('Emergency', 'ED', 'emergency', 'emergency'),
  department('Internal Medicine', 'MED', 'inpatient', 'general'),
  department('Surgery', 'SUR', 'inpatient', 'surgery'),
  department('Paediatrics', 'PAED', 'inpatient', 'pediatrics'),
  department('Obstetrics & Gynaecology', 'OBG', 'inpatient', 'obstetrics'),
  department('Intensive Care', 'ICU', 'inpatient', 'icu'),
  department('Radiology', 'RAD', 'diagnostic', 'generic'),
  department('Dental', 'DENT', 'outpatient', 'dental'),
  department('Eye Clinic', 'EYE', 'outpatient', 'ophthalmology'),
  department('Outpatients', 'OPD', 'outpatient', 'general', hilltop),
  department('Internal Medicine', 'MED', 'inpatient', 'general', hilltop),
];

export const departmentNamed = (name: string, facilityId = harbour._id): Department =>
  departments.find(each => each.name === name && each.facilityId === facilityId) ?? departments[0]!;

export interface Ward {
  _id: string;
  id: string;
  name: string;
  code: string;
  type: string;
  departmentId: string;
  departmentIds: string[];
  capacity: number;
  floor: string;
  building: string;
  genderPolicy: string;
  status: string;
  isActive: boolean;
  facilityId: string;
  [more: string]: unknown;
}

const ward = (
  name: string,
  code: string,
  type: string,
  from: string,
  capacity: number,
  [floor, building]: [string, string],
  genderPolicy = 'mixed',
): Ward => {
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
    bedNumber: `${place.code}-${String(index + 1).padStart(2, '0')}`,
    ward: place,
    index,
  })),
);
export type BedPlace = (typeof bedPlaces)[number];
