import { expect, test } from 'vitest';
import { getDepartmentMeta } from './departmentMeta';

// "somewhere" is no known care setting, so the name still decides.
test.each([
  ['Cardiology', {}, 'heart', 'Outpatient'],
  ['Pharmacy', {}, 'beaker', 'Diagnostic & Support'],
  ['Surgical Ward', {}, 'scissors', 'Inpatient'],
  ['Kitchen', {}, 'medicine-01', 'Outpatient'],
  ['Pharmacy', { careSetting: 'Inpatient' }, 'beaker', 'Inpatient'],
  ['Kitchen', { careSetting: 'somewhere' }, 'medicine-01', 'Outpatient'],
])('%s %j has its place', (name, department, icon, type) => {
  expect(getDepartmentMeta(name, department)).toMatchObject({ icon, type });
});

test('a department without beds has none to count, one without staff has none', () => {
  expect(getDepartmentMeta('Dental', {})).toMatchObject({ staff: 0, bedTotal: undefined, waitTime: '--' });
  // 85 and 70 are the lowest values of their colours; 69 is already red.
  const satisfied = [85, 70, 69].map(
    satisfactionPercent => getDepartmentMeta('', { satisfactionPercent }).satisfactionClass,
  );
  expect(satisfied).toEqual(['green', 'orange', 'red']);
});
