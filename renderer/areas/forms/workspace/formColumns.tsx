/*
 * Describes a form as table columns: a short fixed list for one table and a longer one, with the
 * places of the form, for another. The longer list is a function because places can only be worded
 * with the builder's meta data, while the three shared columns need nothing but the form. The name
 * and status columns pair a plain text `value` with a `cell` that draws two lines.
 */
import { formatDay } from '#core/kit/dates';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { type CustomFormSummary, type FormBuilderMeta, pointLabel } from '../services/formBuilding';
import { FORM_STATUS_LABELS, workspaceTabSuffix } from '../vocabulary';

/** How a form stands, and what waits with it. */
function FormStatusCell({ form }: { form: CustomFormSummary }) {
  const { status, pendingApprovalId, hasUnpublishedChanges, currentVersion, reviewState, reviewDueAt } = form;
  // An entry is either a text or something falsy that the filter drops, so the order here is the
  // order on screen. An active form always has its owner note, and a form without a current
  // version gets no note on unpublished changes.
  const notes = [
    pendingApprovalId &&
      (form.isApprovalOutdated ? 'Approval outdated: send it again' : 'Waiting for approval'),
    hasUnpublishedChanges && currentVersion && 'Unpublished changes',
    reviewState === 'overdue' && 'Review overdue',
    reviewState === 'due_soon' && `Review due ${formatDay(reviewDueAt, 'short')}`,
    form.unused && 'Unused',
    status === 'active' && `Owner: ${form.ownerName || 'nobody yet'}`,
  ].filter(Boolean);
  return (
    <CellLines>
      <span>
        <FORM_STATUS_LABELS.Badge of={status} />
      </span>
      {notes.length > 0 && (
        <small title={form.unused ? 'No entries in 90 days' : undefined}>{notes.join(' · ')}</small>
      )}
    </CellLines>
  );
}

/**
 * The parts may each be missing; joining after the filter leaves no stray dots between them.
 */
const FormNameCell = ({ form }: { form: CustomFormSummary }) => {
  const { name, formCode, currentVersion, departmentName } = form;
  const facts = [
    formCode,
    currentVersion && `v${currentVersion}`,
    departmentName && `built by ${departmentName}`,
  ];
  return (
    <CellLines>
      <b>{name}</b>
      <small>{facts.filter(Boolean).join(' · ')}</small>
    </CellLines>
  );
};

const changed: Column<CustomFormSummary> = dayColumn('changed', 'Changed', ({ updatedAt }) => updatedAt, {
  width: 110,
});
const status: Column<CustomFormSummary> = {
  id: 'status',
  title: 'Status',
  value: form => FORM_STATUS_LABELS.label(form.status),
  cell: form => <FormStatusCell form={form} />,
};
const name: Column<CustomFormSummary> = {
  id: 'name',
  title: 'Form',
  value: form => form.name,
  cell: form => <FormNameCell form={form} />,
};

export const ownFormColumns = [name, status, changed];

/** The places of a form, each once, with the departments that alone have it there: two may have forms of one name. */
function placesText({ placements }: CustomFormSummary, meta: FormBuilderMeta): string {
  const places = placements.map(place => {
    // A place without `departmentIds` matches no department, so its text ends without brackets.
    // Three departments are named one by one, four become "4 departments".
    const departments = meta.departments.filter(({ id }) => place.departmentIds?.includes(id));
    const names =
      departments.length > 3
        ? `${departments.length} departments`
        : departments.map(({ name }) => name).join(', ');
    return `${pointLabel(meta, place.touchpoint)}${workspaceTabSuffix(place)}${names && ` (${names})`}`;
  });
  // The set compares finished texts: two placements that read alike become one, while the same
  // place with other departments stays.
  return [...new Set(places)].join(', ');
}

export const formColumns = (meta: FormBuilderMeta): Column<CustomFormSummary>[] => [
  name,
  { id: 'where', title: 'Where', whole: true, value: form => placesText(form, meta) || 'Not placed yet' },
  status,
  changed,
];
