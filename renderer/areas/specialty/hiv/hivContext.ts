import type { HivCatalogue, HivPatientRecord } from '../services/hivRecords';
import type { ClinicWrites } from '../shared/useClinicWrites';

/** The client whose panel is open, with what every view of it needs. */
export interface HivClient {
  departmentId: string;
  enrolmentId: string;
  name: string;
  dateOfBirth: string;
  catalogue: HivCatalogue;
  patient: HivPatientRecord;
  canEdit: boolean;
  writes: ClinicWrites;
  /** The record as its server has it now. */
  read: () => Promise<HivPatientRecord>;
}

export const labelIn = (options: readonly { value: string; label: string }[], code: string): string =>
  options.find(({ value }) => value === code)?.label ?? code;
