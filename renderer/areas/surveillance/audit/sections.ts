/*
 * Ties two section keys to their pages, each behind a dynamic import picking a named export.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'audit-logging': section(lazily(() => import('./AuditLoggingPage').then(m => m.AuditLoggingPage))),
  'event-log': section(lazily(() => import('./events/EventLogPage').then(m => m.EventLogPage))),
};
