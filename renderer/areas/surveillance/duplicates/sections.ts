/*
 * Registers the page for duplicates, loaded when it is first needed.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'mpi-dedup': section(lazily(() => import('./MpiDeduplicationPage').then(m => m.MpiDeduplicationPage))),
};
