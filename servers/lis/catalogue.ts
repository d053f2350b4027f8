import { routes } from '../kit/routes';
import { laboratoryDepartments, laboratoryEquipment, masterTests, offeredTests } from '../sample/laboratory';

interface Department {
  name: string;
  code: string;
  isActive: boolean;
}
interface Equipment {
  name: string;
  departmentId?: string;
}
interface MasterTest {
  testCode: string;
  testName: string;
  price?: number;
}
interface OfferedTest {
  labTestId: string;
  departmentId?: string;
  customPrice?: number;
}

export default routes(lis => {
  const writers = ['lab admin'];
  lis.resource<Department>('/departments', {
    writers,
    required: ['name', 'code'],
    unique: ['code'],
    defaults: { isActive: true },
    sample: () => laboratoryDepartments,
  });
  lis.resource<Equipment>('/equipment', {
    writers,
    required: ['name', 'equipmentCode'],
    unique: ['equipmentCode'],
    defaults: { status: 'operational' },
    sample: () => laboratoryEquipment,
    show: (row, { table }) => {
      const department = table<Department>('departments').get(row.departmentId)?.name;
      return { ...row, ...(department && { department }) };
    },
  });
  lis.resource<MasterTest>('/laboratory/tests', {
    table: 'master-tests',
    writers,
    required: ['testCode', 'testName'],
    unique: ['testCode'],
    defaults: { isActive: true },
    sample: () => masterTests,
  });
  // What a laboratory offers is a definition with its own price and department.
  lis.resource<OfferedTest>('/catalog/tests', {
    table: 'offered-tests',
    // Hospitals order from it.
    shared: true,
    writers,
    required: ['labTestId'],
    unique: ['labTestId'],
    defaults: ({ facilityId }) => ({ isOutsourced: false, availability: 'available', facilityId }),
    sample: () => offeredTests,
    show: (row, { table }) => {
      const labTest = table<MasterTest>('master-tests').get(row.labTestId);
      const department = table<Department>('departments').get(row.departmentId);
      const price = row.customPrice ?? labTest?.price;
      return { ...row, labTest, department, departmentName: department?.name, price };
    },
  });
});
