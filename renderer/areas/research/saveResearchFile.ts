import { saveFile } from '#ui/files/saveFile';
import type { ResearchFile } from './services/researchService';

/** Saves an export or a log as its server made it; false where there is nothing in it, or nobody chose a place. */
export async function downloadResearchExport(file: ResearchFile | undefined): Promise<boolean> {
  if (!file?.body) return false;
  return saveFile({ name: file.filename, content: file.body, type: file.contentType });
}
