import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { departments } from './places';

/** Clinics file under a name of their own where that is not their specialty's. */
const CLINICS: Readonly<Record<string, string>> = { general: 'ncd', hiv_care: 'hiv' };
const FILING = ['dental', 'general', 'oncology', 'hiv_care', 'sti', 'ent', 'surgery', 'emergency'];

/** What somebody has written down since the last month was submitted. */
const CHANGED: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  sti: { 'attendance.symptoms.F': -2, 'attendance.symptoms.total': -2 },
  hiv: { 'treatment.onArt.F': -3, 'treatment.onArt.total': -3 },
};
/** Whose last month nobody has submitted yet. */
const OPEN = ['dental', 'ncd', 'oncology'];

/** Two months of each clinic: the one before the last was approved, of the last one some are late. */
export function clinicReturns(sample: Sample): object[] {
  const filing = departments.filter(
    each => each.facilityId === harbour._id && FILING.includes(each.specialtyModule),
  );
  return filing.flatMap(department => {
    const clinic = CLINICS[department.specialtyModule] ?? department.specialtyModule;
    const version = (back: number, number: number, more: object) => {
      const first = new Date(sample.today.getFullYear(), sample.today.getMonth() - back, 1);
      const sent = new Date(first.getFullYear(), first.getMonth() + 1, 2 + number, 15, 20);
      return {
        _id: sampleId('clinic return', `${department.code} ${back} ${number}`),
        departmentId: department._id,
        clinic,
        version: number,
        facilityId: harbour._id,
        year: first.getFullYear(),
        month: first.getMonth() + 1,
        status: 'submitted',
        submittedAt: new Date(Math.min(sent.getTime(), sample.today.getTime())).toISOString(),
        reportingOfficerName: 'Ruth Morea',
        designation: 'Nurse Manager',
        ...more,
      };
    };
    const approved = {
      approvedAt: new Date(sample.today.getFullYear(), sample.today.getMonth() - 1, 6, 9).toISOString(),
      approverName: 'Dr Alice Namaliu',
    };
    const last = { changedSince: CHANGED[clinic] };
    return [
      version(2, 1, approved),
      ...(OPEN.includes(clinic)
        ? []
        : [version(1, 1, { ...last, status: clinic === 'hiv' ? 'superseded' : 'submitted' })]),
      ...(clinic === 'hiv' ? [version(1, 2, last)] : []),
    ];
  });
}
