import { type ComponentType, createElement, type ReactNode } from 'react';
import type { Fields } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';

/** Every page of the surveillance dashboard: the entries of its sidebar, and what opens from them. */
export type SectionId =
  | 'overview'
  | 'patients'
  | 'facilities'
  | 'predictive-details'
  | 'report-center'
  | 'pharmacy'
  | 'lab'
  | 'audit-logging'
  | 'syndromic-classification'
  | 'event-log'
  | 'alerts'
  | 'aggregates'
  | 'coverage'
  | 'referrals'
  | 'performance'
  | 'event-mapping'
  | 'fhir-export'
  | 'mpi-dedup'
  | 'patient-details'
  | 'map-analytics'
  | 'programmes'
  | 'alert-rules'
  | 'settings';

/** What a section gets of the shell around it. */
export interface ShellContext {
  user: StoredSessionUser;
  /** What was asked of it when it was opened. */
  options: Fields;
  /** Opens another section; a detail stands over the one from which it is opened, which stays as it is. */
  open: (section: SectionId, options?: Fields) => void;
  /** Leads from a detail back to where it was opened, at the same place of the page. */
  back: () => void;
  onLogout: () => Promise<void> | void;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

export interface SectionRow {
  draw: (context: ShellContext) => ReactNode;
  /** A detail of these sections: the one from which it was opened stays mounted behind it, else the first. */
  over?: readonly SectionId[];
  /** Of which record it is: another one begins it anew. */
  record?: (options: Fields) => string;
  /** What it was asked for holds for this visit only: opened without a wish, it shows everything. */
  asksOnce?: boolean;
  /** What it shows belongs to the country in which it was opened, and closes with it. */
  isOfCountry?: boolean;
}

/**
 * What a folder of this subsystem exports as `sections` from its `sections.ts`, where the shell finds it:
 *
 *     export const sections: Sections = {
 *       alerts: section(lazily(() => import('./AlertsPage').then(m => m.AlertsPage)), ({ back }) => ({ onBack: back })),
 *     };
 */
export type Sections = Partial<Record<SectionId, SectionRow>>;

export const section = <P extends object>(
  Page: ComponentType<P>,
  props: (context: ShellContext) => P = () => ({}) as P,
  more: Omit<SectionRow, 'draw'> = {},
): SectionRow => ({ ...more, draw: context => createElement(Page, props(context)) });

export { screen as lazily } from '#ui/shell/screen';
