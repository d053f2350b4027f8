import type { DentalChartEntry } from './dentalRecords';
import { entryLabel } from './teeth';

/** The archive names its studies by groups of digits: with dashes, or with points as DICOM does. */
const STUDY = /^([0-9a-f]{8}(-[0-9a-f]{8}){4}|[0-9]+(\.[0-9]+){3,})$/i;

/** A stored picture, by its key or address; else it is a study of the picture archive. */
export const isStoredImageRef = (reference: string): boolean => !STUDY.test(reference.trim());

export const takenAt = ({ completedAt, recordedAt }: DentalChartEntry): string => completedAt || recordedAt;

/** "Tooth 26 MO · Caries" */
export const captionOf = (entry: DentalChartEntry): string =>
  `Tooth ${[entry.toothNumber, entry.surfaces.join('')].filter(Boolean).join(' ')} · ${entryLabel(entry)}`;

export interface ToothRadiographs {
  tooth: number;
  entries: DentalChartEntry[];
}

/** The radiographs of a chart by tooth, of each the newest first. */
export function gatherRadiographs(entries: readonly DentalChartEntry[]): ToothRadiographs[] {
  const shown = entries
    .filter(({ xrayStudyId, voidedAt, toothNumber }) => xrayStudyId && !voidedAt && toothNumber)
    .sort((a, b) => takenAt(b).localeCompare(takenAt(a)));
  const teeth = [...new Set(shown.map(({ toothNumber }) => toothNumber!))].sort((a, b) => a - b);
  return teeth.map(tooth => ({ tooth, entries: shown.filter(each => each.toothNumber === tooth) }));
}
