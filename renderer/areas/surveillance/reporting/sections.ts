/*
 * Offers the report centre under its key, behind a dynamic import.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'report-center': section(lazily(() => import('./ReportCenterPage').then(m => m.ReportCenterPage))),
};
