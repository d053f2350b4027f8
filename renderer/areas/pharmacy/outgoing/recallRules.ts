import { asText, isRecord } from '#core/kit/answers';
import { formatDateTime, today } from '#core/kit/dates';
import { withoutFormula } from '#ui/files/csv';
import type { ExposedPatient, StockRecall } from '../services/stockProcurementApi';

/** The batches of a recall; none means the whole medicine. */
const recalledBatches = ({ batchNumbers, affectedBatches }: StockRecall): string[] =>
  (batchNumbers?.length ? batchNumbers : (affectedBatches ?? []))
    .map(batch => asText(isRecord(batch) ? batch.batchNumber : batch))
    .filter(Boolean);

export const batchesText = (recall: StockRecall): string =>
  recalledBatches(recall).join(', ') || 'All batches';

const orderOf = ({ orderId, source }: ExposedPatient) =>
  asText(orderId) || (source === 'immunization' ? 'Vaccine dose' : '');

/** When somebody got it, and whether it still lies here. */
export const dispensedText = ({ dispensedAt, isWaiting }: ExposedPatient): string =>
  [dispensedAt && formatDateTime(dispensedAt), isWaiting && 'not collected yet: keep it here']
    .filter(Boolean)
    .join(', ');

const COLUMNS: readonly [title: string, value: (patient: ExposedPatient) => string][] = [
  ['Patient', patient => asText(patient.patientName)],
  ['Patient ID', patient => asText(patient.patientId)],
  ['Batch', patient => asText(patient.batchNumber)],
  ['Quantity', patient => asText(patient.quantityDispensed)],
  ['Dispensed', dispensedText],
  ['Order', orderOf],
];

const cell = (text: string) => `"${withoutFormula(text).replaceAll('"', '""')}"`;

/** Who got something of recalled stock, for whoever calls them. */
export const exposureCsv = (patients: readonly ExposedPatient[]): string =>
  [COLUMNS.map(([title]) => title), ...patients.map(patient => COLUMNS.map(([, value]) => value(patient)))]
    .map(line => line.map(cell).join(','))
    .join('\n');

export const exposureFileName = ({ drugCode }: StockRecall, day = today()): string =>
  `recall-exposure-${asText(drugCode) || 'drug'}-${day}.csv`;
