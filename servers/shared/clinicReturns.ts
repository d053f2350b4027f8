import { DEPARTMENT_ROUTES } from '#areas/departments/services/departmentRoutes';
import { MONTHS } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { refuse } from '../kit/answers';
import { startOfDay } from '../kit/query';
import { type Call, checkRequired, type ServerBuilder } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Department } from '../sample/places';
import { headsOf, needTab } from './departmentAccess';
import { noteActivity } from './departmentPatients';
import { notify } from './notifications';

/** A month of the facility's calendar, and the moments between which it lies. */
export interface ReturnMonth {
  year: number;
  month: number;
  from: string;
  /** The first moment after it. */
  to: string;
  /** Its first day, and the first one after it: their moments lie on other days in UTC. */
  fromDay: string;
  toDay: string;
}

export const isBeforeEnd = ({ to, toDay }: ReturnMonth, at: string): boolean =>
  at < (at.length > 10 ? to : toDay);
/** Whether a day or a moment lies in the month. */
export const isInMonth = (month: ReturnMonth, at: unknown): boolean =>
  typeof at === 'string' && at >= (at.length > 10 ? month.from : month.fromDay) && isBeforeEnd(month, at);

interface Gap {
  code: string;
  message: string;
  count: number;
}

interface ClinicReturnRules {
  /** The figures of a month, and what is missing in the records behind them. */
  count: (
    call: Call,
    department: Department & Row,
    month: ReturnMonth,
  ) => {
    report: Fields;
    gaps?: readonly (Gap | false)[];
    /** What else the answer brings, such as the names of its rows. */
    more?: Fields;
  };
  /** When surveillance gets it. */
  surveillance?: 'submission' | 'approval';
  /** A running month can be sent too. */
  anyTime?: boolean;
}

export interface StoredReturn {
  departmentId: string;
  clinic: string;
  year: number;
  month: number;
  version: number;
  /** "submitted" is the one that counts, the others are superseded. */
  status: string;
  submittedAt: string;
  reportingOfficerName: string;
  designation: string;
  /** Each figure as it was submitted, by its cell. */
  figures?: Readonly<Record<string, number>>;
  /** Of sample versions: in what they differ from what is counted now. */
  changedSince?: Readonly<Record<string, number>>;
  approvedAt?: string;
  approverName?: string;
  [more: string]: unknown;
}

/** Every number of a report by its place: "hiv.tested.F". */
function figuresOf(value: unknown, place: readonly string[] = []): [cell: string, figure: number][] {
  if (typeof value === 'number') return [[place.join('.'), value]];
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return [];
  return Object.entries(value).flatMap(([key, inner]) =>
    figuresOf(inner, key === 'rows' ? place : [...place, key]),
  );
}

/** What a version says in a cell; without a version, what is counted now. */
export function figureOf(version: StoredReturn | undefined, cell: string, now: number): number {
  const { figures, changedSince = {} } = version ?? {};
  return figures ? (figures[cell] ?? 0) : Math.max(0, now + (changedSince[cell] ?? 0));
}

function changedCells(version: StoredReturn, report: Fields) {
  return figuresOf(report).flatMap(([cell, now]) => {
    const was = figureOf(version, cell, now);
    return was === now ? [] : [{ cell, was, now }];
  });
}

export function monthAsked(call: Call): ReturnMonth {
  const asked = call.query.year ? call.query : call.body;
  const [year, month] = [Number(asked.year), Number(asked.month)];
  if (!Number.isInteger(year) || !(month >= 1 && month <= 12)) refuse(400, 'Choose the month');
  const first = (y: number, m: number) =>
    `${y + Math.floor((m - 1) / 12)}-${twoDigits(((m - 1) % 12) + 1)}-01`;
  const [fromDay, toDay] = [first(year, month), first(year, month + 1)];
  const [from, to] = [startOfDay(fromDay, call.query.tz), startOfDay(toDay, call.query.tz)];
  return { year, month, from, to, fromDay, toDay };
}

const hasEnded = (call: Call, { year, month }: ReturnMonth) =>
  todayOf(call).slice(0, 7) > `${year}-${twoDigits(month)}`;

/** Lets a clinic count, submit and approve the return of a month; call it in the file of the clinic's routes. */
export function clinicReturn(ehr: ServerBuilder, clinic: string, rules: ClinicReturnRules): void {
  const path = DEPARTMENT_ROUTES.clinicReturn[1].replace(
    ':clinic',
    clinic,
  ) as '/department-workspace/:id/returns/x';
  const versionsOf = (call: Call, departmentId: string, { year, month }: ReturnMonth) =>
    call
      .table<StoredReturn>('clinic-returns')
      .by('departmentId', departmentId)
      .filter(each => each.clinic === clinic && each.year === year && each.month === month)
      .sort((a, b) => b.version - a.version);
  const gapsOf = (counted: ReturnType<ClinicReturnRules['count']>) =>
    (counted.gaps ?? []).filter(gap => gap !== false && gap.count > 0) as Gap[];

  ehr.get(path, call => {
    const { department, access } = needTab(call, 'specialty');
    const month = monthAsked(call);
    const counted = rules.count(call, department, month);
    const versions = versionsOf(call, department._id, month);
    const submitted = versions.find(({ status }) => status === 'submitted');
    return {
      ...counted.more,
      report: counted.report,
      dataQuality: gapsOf(counted),
      amendedSinceSubmission: submitted ? changedCells(submitted, counted.report) : [],
      submitted: submitted ?? null,
      versions,
      canSubmit: access.export,
      canApprove: access.canManageMembers,
      monthEnded: hasEnded(call, month),
    };
  });

  ehr.post(path, call => {
    const { department, access } = needTab(call, 'specialty');
    if (!access.export)
      refuse(403, 'The Department Admin (or a member with export access) submits the report.', {
        code: 'DEPARTMENT_ACCESS',
      });
    const month = monthAsked(call);
    checkRequired(call.body, ['reportingOfficerName', 'designation']);
    if (!rules.anyTime && !hasEnded(call, month))
      refuse(422, 'This month is not over yet', { code: 'MONTH_RUNS' });
    const counted = rules.count(call, department, month);
    const gaps = gapsOf(counted);
    if (gaps.length > 0 && call.body.acknowledgeIssues !== true)
      refuse(422, `Look at the gaps first: ${gaps.map(({ message }) => message).join(', ')}`, {
        code: 'GAPS',
      });
    const table = call.table<StoredReturn>('clinic-returns');
    const [latest, ...older] = versionsOf(call, department._id, month);
    for (const each of [latest, ...older])
      if (each?.status === 'submitted') table.update(each._id, { status: 'superseded' });
    const { reportingOfficerName, designation, note, narrative, manual } = call.body as Record<
      string,
      string
    >;
    const figures = Object.fromEntries(figuresOf(counted.report));
    const made = table.add({
      departmentId: department._id,
      clinic,
      year: month.year,
      month: month.month,
      reportingOfficerName: reportingOfficerName!,
      designation: designation!,
      note,
      narrative,
      manual,
      figures,
      version: (latest?.version ?? 0) + 1,
      status: 'submitted',
      submittedAt: new Date().toISOString(),
      // Names are typed: who was signed in stands beside them.
      submittedBy: call.user._id,
      facilityId: department.facilityId,
    });
    noteActivity(call, department._id, { action: 'submit', resource: 'Monthly return', tab: 'specialty' });
    // What counts once it is submitted waits for nobody.
    const approvers = rules.surveillance === 'submission' ? [] : headsOf(call, department);
    for (const userId of approvers.filter(each => each !== call.user._id))
      notify(call, userId, {
        title: 'A monthly return awaits your approval',
        message: `${department.name} · ${MONTHS[month.month - 1]} ${month.year}, version ${made.version}`,
        type: 'department',
        data: { subtype: 'return', departmentId: department._id },
      });
    return {
      version: made.version,
      ...(rules.surveillance === 'submission' && { surveillance: { sent: Object.keys(figures).length } }),
    };
  });

  ehr.post(`${path}/approval` as typeof path, call => {
    const { department, access } = needTab(call, 'specialty');
    if (!access.canManageMembers)
      refuse(403, 'Only the officer in charge of the department approves its returns', {
        code: 'DEPARTMENT_ACCESS',
      });
    checkRequired(call.body, ['approverName', 'approverDesignation']);
    const current = versionsOf(call, department._id, monthAsked(call)).find(
      ({ status }) => status === 'submitted',
    );
    if (!current) refuse(409, 'Nothing was submitted for this month', { code: 'NOT_SUBMITTED' });
    if (current.approvedAt)
      refuse(409, `Version ${current.version} is approved already`, { code: 'ALREADY_DECIDED' });
    const { approverName, approverDesignation, version = current.version } = call.body;
    if (version !== current.version)
      refuse(409, `Version ${current.version} was submitted in the meantime`, { code: 'NEWER_VERSION' });
    call.table<StoredReturn>('clinic-returns').update(current._id, {
      approvedAt: new Date().toISOString(),
      approvedBy: call.user._id,
      approverName: String(approverName),
      approverDesignation,
    });
    return {
      version: current.version,
      ...(rules.surveillance === 'approval' && {
        surveillance: { sent: Object.keys(current.figures ?? {}).length },
      }),
    };
  });
}
