import { sampleId } from '../kit/sample';
import { LABORATORY_ID as facilityId } from './facilities';

type Test = [code: string, name: string, sampleType: string, price: number];

/** What the sample laboratory has: its departments, their instruments and the tests they run. */
const DEPARTMENTS: [code: string, name: string, instruments: string[], tests: Test[]][] = [
  [
    'HAEM',
    'Haematology',
    ['Haematology analyser', 'Coagulation analyser'],
    [
      ['FBC', 'Full blood count', 'blood', 25],
      ['ESR', 'Erythrocyte sedimentation rate', 'blood', 12],
      ['PT', 'Prothrombin time', 'plasma', 30],
      ['MALF', 'Malaria film', 'blood', 15],
    ],
  ],
  [
    'CHEM',
    'Clinical Chemistry',
    ['Chemistry analyser', 'Blood gas analyser'],
    [
      ['GLU', 'Glucose', 'plasma', 10],
      ['UE', 'Urea and electrolytes', 'serum', 35],
      ['LFT', 'Liver function tests', 'serum', 45],
      ['HBA1C', 'Glycated haemoglobin', 'blood', 40],
    ],
  ],
  [
    'MICRO',
    'Microbiology',
    ['Blood culture incubator', 'Molecular analyser'],
    [
      ['MCS', 'Urine microscopy and culture', 'urine', 30],
      ['BC', 'Blood culture', 'blood', 60],
      ['MTB', 'Tuberculosis, molecular', 'sputum', 55],
    ],
  ],
  [
    'SERO',
    'Serology',
    ['Immunoassay analyser'],
    [
      ['HIV', 'HIV antibody', 'serum', 20],
      ['HBSAG', 'Hepatitis B surface antigen', 'serum', 20],
      ['SYPH', 'Syphilis antibody', 'serum', 18],
    ],
  ],
  [
    'BB',
    'Blood Bank',
    ['Blood bank refrigerator'],
    [
      ['GRP', 'Blood group', 'blood', 15],
      ['XM', 'Crossmatch', 'blood', 35],
    ],
  ],
];

const id = (kind: string, code: string) => sampleId(`laboratory ${kind}`, code);

export const laboratoryDepartments = DEPARTMENTS.map(([code, name]) => ({
  _id: id('department', code),
  facilityId,
  code,
  name,
  description: `${name} department`,
  isActive: true,
}));

export const laboratoryEquipment = DEPARTMENTS.flatMap(([code, department, instruments]) =>
  instruments.map((name, index) => ({
    _id: id('equipment', `${code}${index}`),
    facilityId,
    name,
    equipmentCode: `${code}-${index + 1}`,
    departmentId: id('department', code),
    department,
    status: 'operational',
  })),
);

export const masterTests = DEPARTMENTS.flatMap(([, department, , tests]) =>
  tests.map(([testCode, testName, sampleType, price]) => ({
    _id: id('master test', testCode),
    facilityId,
    testCode,
    testName,
    department,
    sampleType,
    price,
    isActive: true,
    fieldDefinitions: [{ fieldName: 'result', fieldType: 'text', label: 'Result', required: true }],
  })),
);

export const offeredTests = DEPARTMENTS.flatMap(([code, , , tests]) =>
  tests.map(([testCode]) => ({
    _id: id('offered test', testCode),
    facilityId,
    labTestId: id('master test', testCode),
    departmentId: id('department', code),
    isOffered: true,
    isOutsourced: false,
    availability: 'available',
  })),
);
