import { asText, expectRecord, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { pdfOfHtml } from '#ui/files/pdf';
import { saveFile } from '#ui/files/saveFile';
import { searchStaff } from '#ui/inputs/StaffSearch';
import { buildPrintableDocumentHtml } from '#ui/print/printableDocuments';
import { registryService } from '../services/registryService';

export interface RecordDocument {
  html: string;
  /** "Death_Certificate-DC-000012-2026-12-31.pdf". */
  fileName: string;
}

/** Some servers know a clinician by the address alone; whoever is not found is printed as they stand there. */
async function clinicianNamed(text: string): Promise<string> {
  if (!text.includes('@')) return text;
  const found = await searchStaff(text).catch(() => []);
  const person = found.find(each => asText(each.email).toLowerCase() === text.toLowerCase());
  return asText(person?.name) || text;
}

/** A numbered paper of a register's record, as the server makes it; needs a connection. */
export async function recordDocument(
  type: string,
  recordId: string,
  label = type,
  nameOf: (clinician: string) => string = clinician => clinician,
): Promise<RecordDocument> {
  if (!recordId) throw new Error('Missing record ID for document generation.');
  const document = expectRecord<Fields>(await registryService.generateDocument(type, recordId));
  const content = isRecord(document.content) ? document.content : document;
  const clinician = asText(firstOf(content.attendingClinician, content.certifyingPhysician));
  const clinicianName = clinician && nameOf(await clinicianNamed(clinician));
  const number = asText(document.documentNumber) || recordId.slice(0, 8);
  return {
    html: buildPrintableDocumentHtml(type, document, { clinicianName }),
    fileName: `${label.replace(/\s+/g, '_')}-${number}-${today()}.pdf`,
  };
}

/** Saves such a paper where the person chooses; false when they closed the dialog. */
export async function saveRecordDocumentPdf(
  type: string,
  recordId: string,
  label?: string,
): Promise<boolean> {
  const { html, fileName } = await recordDocument(type, recordId, label);
  return saveFile({ name: fileName, content: await pdfOfHtml(html, { margin: 0 }) });
}
