import { desktopBridge } from '#core/bridge/bridge';
import { dataUrlOf } from '#core/files/dataUrl';
import { apiErrorMessage } from '#core/kit/errors';
import { Toast } from '#ui/feedback/Toast';
import { printSheets } from '#ui/files/print';
import { saveFile } from '#ui/files/saveFile';
import {
  patientSummaryService,
  type SummaryFormat,
  type SummaryOptions,
} from '../services/patientSummaryService';
import { summaryFileName } from './summaryRules';

export interface SummaryOrder {
  patientId: string;
  /** Names the file. */
  patientLabel: string;
  options: SummaryOptions;
  /** The referral that the summary goes with. */
  referralId?: string;
}

async function asBase64(file: Blob): Promise<string> {
  const [, base64] = (await dataUrlOf(file)).split(',', 2);
  if (!base64) throw new Error('Could not read the file');
  return base64;
}

/** Whether it was saved; false when the person closed the dialog. */
async function save(file: Blob, name: string): Promise<boolean> {
  const system = desktopBridge()?.system;
  if (typeof system?.saveDocument !== 'function') return saveFile({ name, content: file });
  const answer = await system.saveDocument({ base64: await asBase64(file), defaultFilename: name });
  if (answer.success) return true;
  if (answer.canceled) return false;
  throw new Error(answer.error || 'The file could not be saved.');
}

/** Issues the summary and saves its file; says itself how it went. */
export async function downloadPatientSummary(order: SummaryOrder, format: SummaryFormat): Promise<void> {
  const { patientId, patientLabel, options, referralId } = order;
  try {
    const file = await patientSummaryService.export(patientId, options, format, referralId);
    if (!(await save(file, summaryFileName(patientLabel, format)))) return;
    Toast.success(format === 'pdf' ? 'Patient summary PDF saved.' : 'Patient summary FHIR file saved.');
  } catch (error) {
    Toast.error(apiErrorMessage(error, 'The summary could not be downloaded.'));
  }
}

/** Issues the summary and prints its pages, with the number and the code that make it genuine. */
export async function printPatientSummary({ patientId, options, referralId }: SummaryOrder): Promise<void> {
  try {
    const file = await patientSummaryService.export(patientId, options, 'pdf', referralId);
    const { pdfSheets } = await import('#ui/documents/viewer/pdfEngine');
    const { sheets, landscape } = await pdfSheets(new Uint8Array(await file.arrayBuffer()));
    await printSheets(sheets, { title: 'Patient summary', landscape });
  } catch (error) {
    Toast.error(apiErrorMessage(error, 'The summary could not be printed.'));
  }
}
