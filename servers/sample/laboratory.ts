/*
 * Turns one table of departments and instruments into the sample laboratory's departments,
 * equipment and test catalogue. The tests come from TESTS_OF by department code and are joined to
 * their department once, after which both the catalogue entries and the offered entries are made
 * from that joined list. Records refer to each other by ids computed again from kind and code, so
 * a changed code changes the id wherever it is built. It is all built once, when the module loads.
 */
import { sampleId } from '../kit/sample';
import { LABORATORY_ID as facilityId } from './facilities';
import { TESTS_OF } from './laboratoryTests';

type Instrument = [name: string, manufacturer: string, capacity: number, state?: string];

/** What the sample laboratory has: its departments and their instruments. */
const DEPARTMENTS: [code: string, name: string, instruments: Instrument[]][] = [
  [
    'HAEM',
    'Haematology',
    [
      ['Haematology analyser', 'Northbridge Instruments', 180],
      ['Coagulation analyser', 'Northbridge Instruments', 60],
    ],
  ],
  [
    'CHEM',
    'Clinical Chemistry',
    [
      ['Chemistry analyser', 'Lumen Diagnostics', 240],
      ['Blood gas analyser', 'Lumen Diagnostics', 80, 'maintenance'],
    ],
  ],
  [
    'MICRO',
    'Microbiology',
    [
      ['Blood culture incubator', 'Corvid Systems', 40],
      ['Molecular analyser', 'Corvid Systems', 32],
    ],
  ],
  ['SERO', 'Serology', [['Immunoassay analyser', 'Lumen Diagnostics', 120]]],
  ['BB', 'Blood Bank', [['Blood bank refrigerator', 'Polar Works', 100]]],
];

/**
 * The kind is part of the key, so a department and a test with the same code are still given
 * different keys.
 */
const id = (kind: string, code: string) => sampleId(`laboratory ${kind}`, code);

export const masterTestId = (code: string) => id('master test', code);
/**
 * Expects the department code followed by the instrument's place counted from zero, so CHEM0 is
 * the chemistry analyser. The printed equipmentCode counts from one and reads CHEM-1 for the same
 * instrument.
 */
export const instrumentId = (code: string) => id('equipment', code);

/** Where patients' samples go when this laboratory cannot do a test. */
export const REFERENCE_LABORATORY_ID = id('reference', 'highlands');

export const laboratoryDepartments = DEPARTMENTS.map(([code, name]) => ({
  _id: id('department', code),
  facilityId,
  code,
  name,
  description: `${name} department`,
  isActive: true,
}));

/**
 * The row and index spread the maintenance dates: the blood gas analyser, at row 1 and index 1,
 * was maintained 12 + 17 + 5 = 34 days ago. Reordering the table moves these dates and changes the
 * instrument ids. An instrument without a fourth entry counts as operational.
 */
export const laboratoryEquipment = DEPARTMENTS.flatMap(([code, department, instruments], row) =>
  instruments.map(([name, manufacturer, dailyCapacity, status = 'operational'], index) => ({
    _id: instrumentId(`${code}${index}`),
    facilityId,
    name,
    manufacturer,
    dailyCapacity,
    equipmentCode: `${code}-${index + 1}`,
    departmentId: id('department', code),
    department,
    status,
    lastMaintenanceDate: new Date(Date.now() - (12 + 17 * row + 5 * index) * 86_400_000).toISOString(),
  })),
);

/**
 * A department without an entry in TESTS_OF contributes no tests instead of stopping the load.
 */
const offered = DEPARTMENTS.flatMap(([code, department]) =>
  (TESTS_OF[code] ?? []).map(test => ({ ...test, department, departmentId: id('department', code) })),
);

/** The instrument on which a test is measured. */
export const instrumentFor = (testCode: string): string | undefined => {
  // An unknown code leaves the department undefined, which matches no instrument, so the result is
  // undefined too. Otherwise the first operational instrument of the department in table order is
  // taken, whatever the test.
  const department = offered.find(({ code }) => code === testCode)?.departmentId;
  return laboratoryEquipment.find(each => each.departmentId === department && each.status === 'operational')
    ?._id;
};

export const masterTests = offered.map(({ code, name, department, sampleType, price, hours, fields }) => ({
  _id: masterTestId(code),
  facilityId,
  testCode: code,
  testName: name,
  department,
  sampleType,
  price,
  turnaroundTimeHours: hours,
  isActive: true,
  fieldDefinitions: fields,
}));

/**
 * The labTestId is computed just as the catalogue computes its _id, which is what ties an offered
 * test to its definition.
 */
export const offeredTests = offered.map(({ code, departmentId }) => ({
  _id: id('offered test', code),
  facilityId,
  laboratoryId: facilityId,
  labTestId: masterTestId(code),
  departmentId,
  isOffered: true,
  isOutsourced: false,
  availability: 'available',
}));
