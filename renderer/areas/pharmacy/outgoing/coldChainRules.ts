import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import type { StockResult } from '../ward-supply/stockResults';

/** Degrees Celsius in which medicines are safe, both ends included. */
export const COLD_CHAIN_RANGE = { min: 2, max: 8 } as const;

export interface ColdChainReading {
  id: string;
  device: string;
  location: string;
  at: string;
  min?: number;
  max?: number;
  isExcursion: boolean;
  medicines: string;
  notes: string;
  recorder: string;
  _isLocal?: boolean;
}

const nameIn = (person: unknown) =>
  isRecord(person) ? asText(firstOf(person.name, person.fullName, person.username)) : '';

/** Somebody's name; an identifier is none. */
function recorderOf({ recordedByName, recorder, user, recordedBy }: Fields): string {
  const by = asText(recordedBy);
  return asText(recordedByName) || nameIn(recorder) || nameIn(user) || (by.includes('-') ? '' : by);
}

/** Stands behind what was typed. */
const STORED = /(?:\|\s*)?stored medicines:\s*(.*)$/is;

export function coldChainReadingOf(log: Fields): ColdChainReading {
  const min = asNumber(firstOf(log.minTemp, log.min, log.minimumTemp));
  const max = asNumber(firstOf(log.maxTemp, log.max, log.maximumTemp));
  const isOutside =
    min !== undefined && max !== undefined && (min < COLD_CHAIN_RANGE.min || max > COLD_CHAIN_RANGE.max);
  return {
    id: idOf(log),
    device: asText(firstOf(log.deviceId, log.device)),
    location: asText(log.location),
    at: asText(firstOf(log.recordedAt, log.createdAt, log.date)),
    min,
    max,
    isExcursion: typeof log.excursion === 'boolean' ? log.excursion : isOutside,
    medicines: STORED.exec(asText(log.notes))?.[1]?.trim() ?? '',
    notes: asText(log.notes).replace(STORED, '').trim(),
    recorder: recorderOf(log),
    ...(log._isLocal === true && { _isLocal: true }),
  };
}

export interface ReadingForm {
  deviceId: string;
  location: string;
  minTemp: number | '';
  maxTemp: number | '';
  notes: string;
  medicines: StockResult[];
}

export function checkReading({ deviceId, minTemp, maxTemp }: ReadingForm): Problems<ReadingForm> {
  const missing = 'Device ID, min temp and max temp are all required.';
  const problems: Problems<ReadingForm> = {
    ...(!deviceId.trim() && { deviceId: missing }),
    ...(minTemp === '' && { minTemp: missing }),
    ...(maxTemp === '' && { maxTemp: missing }),
  };
  if (Object.keys(problems).length > 0) return problems;
  if ([minTemp, maxTemp].some(value => asNumber(value) === undefined))
    return { minTemp: 'Temperatures must be numeric.' };
  return Number(minTemp) > Number(maxTemp)
    ? { minTemp: 'Min temperature cannot be greater than max temperature.' }
    : {};
}

export function readingBody(form: ReadingForm): Fields {
  const device = form.deviceId.trim();
  const medicines = form.medicines.map(({ medicineName, batchNumber }) =>
    batchNumber ? `${medicineName} (${batchNumber})` : medicineName,
  );
  const stored = medicines.length > 0 && `Stored medicines: ${medicines.join(', ')}`;
  const notes = [form.notes.trim(), stored].filter(Boolean).join(' | ');
  return {
    deviceId: device,
    location: form.location.trim() || device,
    minTemp: Number(form.minTemp),
    maxTemp: Number(form.maxTemp),
    ...(notes && { notes }),
  };
}
