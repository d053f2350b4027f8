/*
 * Reads and saves what a department has set for itself, switches its forms on or off, and fetches
 * form reports and exports. Settings take a path of their own through settingsOf, because an empty
 * record is a valid answer there. The other calls shape the answer on the spot, with fallbacks for
 * parts that may be absent.
 */
import { expectList, expectRecord, type Fields, isRecord, writtenRecord } from '#core/kit/answers';
import { flag, recordReader, text } from '#core/kit/records';
import { readDepartment, writeDepartment } from '../departmentCalls';

/** What a department has set for itself; what it has not set follows the facility. */
export interface DepartmentSettings {
  /**
   * Each setting is optional, and a missing key means "not set here", which is not the same as
   * false. Testing for truth alone would lose that difference.
   */
  smsReminders?: boolean;
  headApprovesConsultations?: boolean;
  /** Null where the facility decides. */
  enforceRequiredForms?: boolean | null;
  stiReportPaperLayout?: boolean;
  defaulterDays?: number;
  artLtfuDays?: number;
  sunsetAfterDays?: number;
  edTargets?: Fields;
}

const formSwitch = recordReader('form', {
  customFormId: text('customFormId'),
  touchpoint: text('touchpoint'),
  enabled: flag('enabled'),
  /** Where the facility has decided it. */
  why: text('why'),
  changedByName: text('changedByName'),
});

/** A department that has set nothing yet has an empty record, which is an answer too. */
function settingsOf(answer: unknown): DepartmentSettings {
  // The answer may come bare or wrapped in "data". This unwrapped value serves only the test for
  // emptiness; expectRecord below gets the answer as it arrived.
  const given = isRecord(answer) && 'data' in answer ? answer.data : answer;
  // Null, {}, { data: null } and { data: {} } all count as empty and give {}. Undefined does not,
  // so it goes on to expectRecord.
  const isEmpty = given === null || (isRecord(given) && Object.keys(given).length === 0);
  return isEmpty ? {} : expectRecord<DepartmentSettings>(answer, 'settings');
}

interface Days {
  from: string;
  to: string;
}

export const settingsCalls = {
  getSettings: async (departmentId: string, signal?: AbortSignal): Promise<DepartmentSettings> =>
    settingsOf(await readDepartment('settings', [departmentId], undefined, signal)),
  // Takes a partial record, so a caller can send one changed setting. The result is read from the
  // server's answer and not assembled from what was sent.
  saveSettings: async (departmentId: string, changed: DepartmentSettings): Promise<DepartmentSettings> =>
    writtenRecord<DepartmentSettings>(
      await writeDepartment('saveSettings', [departmentId], changed),
      'settings',
    ),

  formSwitches: async (departmentId: string, signal?: AbortSignal) => {
    const answer = await readDepartment('formSwitches', [departmentId], undefined, signal);
    // The right to switch lies beside the list in the same answer, so one read yields both.
    return { forms: formSwitch.list(answer), canSwitch: flag('canSwitch')(expectRecord(answer)) };
  },
  setFormSwitch: (
    departmentId: string,
    body: { customFormId: string; touchpoint: string; enabled: boolean },
  ) => writeDepartment('setFormSwitch', [departmentId], body),
  formReports: async (departmentId: string, days: Days, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readDepartment('formReports', [departmentId], { ...days }, signal), 'forms'),
  // The export may arrive as the CSV text itself or inside a record. 'a,b' is returned unchanged,
  // and { csv: 'a,b' } gives the same text.
  formExportCsv: async (departmentId: string, formCode: string, days: Days): Promise<string> => {
    const answer = await readDepartment('formExport', [departmentId, formCode], { ...days });
    return typeof answer === 'string' ? answer : text('csv', 'content')(expectRecord(answer));
  },
  fhirExport: async (departmentId: string, query: { since?: string; includePatients: boolean }) => {
    // The bundle is the export itself and has to be a record; the counts merely accompany it and
    // fall back to {}.
    const answer = expectRecord(await readDepartment('fhirExport', [departmentId], query));
    return {
      filename: text('filename')(answer),
      bundle: expectRecord(answer.bundle),
      counts: (isRecord(answer.counts) ? answer.counts : {}) as Readonly<Record<string, number>>,
    };
  },
};
