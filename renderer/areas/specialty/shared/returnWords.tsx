import type { ReactNode } from 'react';
import type { Month } from '#areas/departments/services/workspace/clinics';
import { asText, type Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { ReturnTable, ReturnVersion } from './monthlyReturnRules';

/** A figure that the clinic's records can't count. */
export interface ManualFigure {
  key: string;
  label: string;
  hint?: string;
}

/** The words of a return, where they differ from those of the others. */
export interface ReturnWords {
  title: string;
  detail: string;
  /** Above the form, and on its button. */
  form: (current?: ReturnVersion) => string;
  submit: (current?: ReturnVersion) => string;
  gaps: (count: number) => string;
  /** Under the button: what follows. */
  follows: (current?: ReturnVersion) => string;
  submitted: (answer: Fields) => string;
  approved: (answer: Fields) => string;
  /** Before somebody approves. */
  approving: string;
  state: (version: ReturnVersion) => ReactNode;
  notSubmitted: string;
  /** Above the figures that are others by now. */
  changed: (version: ReturnVersion) => string;
}

const keeps = (current?: ReturnVersion) => (current ? `Version ${current.version} is kept.` : '');

export const RETURN_WORDS: ReturnWords = {
  title: 'Monthly return',
  detail: 'Counted from the clinic’s records. Nothing here is typed in.',
  form: current => (current ? `Submit version ${(current.version ?? 0) + 1}` : 'Submit the report'),
  submit: () => 'Submit',
  gaps: () => 'Submit with the gaps listed above',
  follows: keeps,
  submitted: ({ version }) => `Submitted as version ${asText(version)}. Awaiting the OIC's approval.`,
  approved: ({ version }) => `Approved version ${asText(version)}.`,
  approving: '',
  state: ({ version, officer, designation, submittedAt }) => (
    <>
      <b>Submitted version {version}</b> by {officer}
      {designation && ` (${designation})`}, {formatDateTime(submittedAt)}.
    </>
  ),
  notSubmitted: 'Not submitted yet.',
  changed: () => 'Records have changed since:',
};

export interface MonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
  /** `departmentWorkspaceService.dentalMonthly` */
  load: (departmentId: string, month: Month, signal?: AbortSignal) => Promise<Fields>;
  submit: (departmentId: string, report: Month & Fields) => Promise<Partial<Fields>>;
  /** For returns that wait for the officer in charge. */
  approve?: (departmentId: string, approval: Month & Fields) => Promise<Partial<Fields>>;
  tables: (report: Fields, answer: Fields) => readonly ReturnTable[];
  /** At the right of the month above the figures: "Total attendance: 193". */
  headline?: (report: Fields) => ReactNode;
  /** What can be added to the counted figures. */
  note?: boolean;
  narrative?: boolean;
  manual?: readonly ManualFigure[];
  words?: Partial<ReturnWords>;
  /** How many years before this one can be chosen. */
  yearsBack?: number;
  /** Every month can be sent at any time, again and again. */
  anyTime?: boolean;
  /** In place of "Print", which prints what stands here; and beside each version. */
  tools?: (month: Month) => ReactNode;
  versionTools?: (month: Month, version: ReturnVersion) => ReactNode;
}
