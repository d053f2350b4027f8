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
  capacity: number;
  facilityId: string;
}

const ward = (name: string, code: string, type: string, from: string, capacity: number): Ward => {
  const _id = sampleId('ward', code);
  const { _id: departmentId } = departmentNamed(from);
  return { _id, id: _id, name, code, type, departmentId, capacity, facilityId: harbour._id };
};

export const wards: Ward[] = [
  ward('Medical Ward', 'MW', 'general', 'Internal Medicine', 20),
  ward('Surgical Ward', 'SW', 'surgical', 'Surgery', 16),
  ward("Children's Ward", 'CW', 'pediatric', 'Paediatrics', 14),
  ward('Maternity Ward', 'MAT', 'maternity', 'Obstetrics & Gynaecology', 12),
  ward('Intensive Care Unit', 'ICU', 'icu', 'Intensive Care', 6),
];

/** Every bed of the hospital in the order of its wards. */
export const bedPlaces = wards.flatMap(place =>
  Array.from({ length: place.capacity }, (_, index) => ({
    _id: sampleId('bed', `${place.code}-${index + 1}`),
    bedNumber: `${place.code}-${String(index + 1).padStart(2, '0')}`,
    ward: place,
  })),
);
