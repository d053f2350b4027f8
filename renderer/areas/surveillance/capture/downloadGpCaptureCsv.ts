/*
 * Turns one capture into CSV text and hands it over as a download named after its day.
 */
import { download } from '#ui/files/saveFile';
import type { GpCapture } from '../services/gpCapture';
import { captureCsv } from './captureRules';

export function downloadGpCaptureCsv(capture: GpCapture): void {
  const file = new Blob([captureCsv(capture)], { type: 'text/csv;charset=utf-8;' });
  download(file, `gp-capture-${capture.eventDate || '—'}.csv`);
}
