import { Button, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { formatDay, parseMoment } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  ClinicDateInput,
  ClinicField,
  ClinicGrid,
  ClinicNumberInput,
  ClinicSegmented,
  ClinicTextInput,
  SearchableSelect,
} from '../shared/clinicFields';
import { controlBasisText, targetText } from './controlRules';
import { type NcdCatalogue, type NcdCondition, type NcdPatient, ncdPatientOf } from './ncdRecords';
import { CHECK_LABELS, CHECK_RESULTS, CONDITION_STATUSES, controlWords } from './ncdWords';

export interface NcdViewProps {
  departmentId: string;
  enrolmentId: string;
  catalogue: NcdCatalogue;
  patient: NcdPatient;
  canEdit: boolean;
  reload: { reload: () => Promise<void> }[];
  onChanged: () => void;
}

type Open = { kind: 'add' } | { kind: 'edit' | 'remove'; condition: NcdCondition };

interface ConditionRow extends NcdCondition {
  label: string;
  measured: string;
  target: string;
}

const COLUMNS: Column<ConditionRow>[] = [
  {
    id: 'condition',
    title: 'Condition',
    value: row => row.label,
    cell: row => (
      <CellLines>
        <b>{row.label}</b>
        <small>
          {[
            row.diagnosedOn ? `Since ${formatDay(row.diagnosedOn)}` : 'Diagnosis date not recorded',
            row.status !== 'active' && CONDITION_STATUSES.label(row.status),
          ]
            .filter(Boolean)
            .join(' · ')}
        </small>
      </CellLines>
    ),
  },
  {
    id: 'control',
    title: 'Control',
    cell: row => {
      const Words = controlWords(row.measured);
      return (
        <CellLines>
          <span>{isResolved(row) ? '—' : <Words.Badge of={row.controlStatus} />}</span>
          <small>{controlBasisText(row.controlBasis)}</small>
        </CellLines>
      );
    },
  },
  { id: 'target', title: 'Target', value: row => row.target || '—', width: 150 },
  { id: 'medicines', title: 'Medicines', whole: true, value: row => row.medications || 'Not recorded' },
  dayColumn('due', 'Review due', row => row.nextReviewDue, { missing: 'Not booked', width: 130 }),
];

/** The register of chronic conditions with their targets, and the checks for what they do. */
export function ConditionsView(props: NcdViewProps & { onRecordCheck: (check: string) => void }) {
  const { catalogue, patient, canEdit, onRecordCheck } = props;
  const [open, setOpen] = useState<Open>();
  const known = (condition: string) => catalogue.conditions.find(({ code }) => code === condition);
  const rows = patient.conditions.map(each => {
    const { label = '', measured = 'assessed' } = known(each.condition) ?? {};
    return { ...each, label: label || each.condition, measured, target: targetText(each, measured) };
  });
  const close = () => setOpen(undefined);
  const waiting = patient.checks.filter(each => each.serviceRequestId && !each.observationId);
  return (
    <>
      <PageCard
        title="Chronic conditions"
        count={rows.length || undefined}
        flush
        tools={
          canEdit && (
            <Button size="xs" variant="light" onClick={() => setOpen({ kind: 'add' })}>
              + Add condition
            </Button>
          )
        }
      >
        <DataTable<ConditionRow>
          label="Chronic conditions"
          people
          rows={rows}
          columns={COLUMNS}
          critical={row => row.status === 'active' && row.controlStatus === 'uncontrolled'}
          done={isResolved}
          empty="No chronic conditions on this patient’s register yet."
          actions={
            canEdit
              ? condition => [
                  { label: 'Edit', onClick: () => setOpen({ kind: 'edit', condition }) },
                  { label: 'Remove', danger: true, onClick: () => setOpen({ kind: 'remove', condition }) },
                ]
              : undefined
          }
        />
      </PageCard>
      <PageCard
        title="Screening checks"
        count={patient.checks.length || undefined}
        flush
        tools={
          canEdit && (
            <Button size="xs" variant="light" onClick={() => onRecordCheck('')}>
              + Record a check
            </Button>
          )
        }
      >
        {waiting.length > 0 && (
          <Text size="sm" px="md" py="sm">
            Ordered, no result yet: {waiting.map(({ check }) => CHECK_LABELS.label(check)).join(', ')}
          </Text>
        )}
        <DataTable
          label="Screening checks"
          rows={patient.checks.filter(({ result }) => result)}
          columns={checkColumns(catalogue)}
          critical={({ result }) => result === 'abnormal'}
          empty="No screening check is recorded yet."
          pageSize={10}
        />
      </PageCard>
      {open?.kind === 'add' && <AddCondition {...props} onClose={close} />}
      {open?.kind === 'edit' && <EditCondition {...props} condition={open.condition} onClose={close} />}
      {open?.kind === 'remove' && <RemoveCondition {...props} condition={open.condition} onClose={close} />}
    </>
  );
}

const isResolved = ({ status }: NcdCondition) => status !== 'active';

const checkColumns = ({ checks }: NcdCatalogue): Column<NcdPatient['checks'][number]>[] => [
  {
    id: 'check',
    title: 'Check',
    value: row => CHECK_LABELS.label(row.check),
    cell: row => (
      <CellLines>
        {CHECK_LABELS.label(row.check)}
        {row.referredTo && <small>Referred to {row.referredTo}</small>}
        {row.notes && <small>{row.notes}</small>}
      </CellLines>
    ),
    whole: true,
  },
  { id: 'result', title: 'Result', cell: row => <CHECK_RESULTS.Badge of={row.result} />, width: 130 },
  {
    id: 'value',
    title: 'Value',
    value: ({ check, value, grade }) => {
      const { unit = '', grades = [] } = checks.find(({ code }) => code === check) ?? {};
      const measured = value !== undefined && `${value} ${unit}`.trim();
      return (
        [measured, grades.find(({ code }) => code === grade)?.label || grade].filter(Boolean).join(' · ') ||
        '—'
      );
    },
    width: 190,
  },
  {
    id: 'at',
    title: 'Assessed on',
    value: row => parseMoment(row.assessedAt),
    width: 150,
  },
];

function AddCondition(props: NcdViewProps & { onClose: () => void }) {
  const { departmentId, enrolmentId, catalogue, patient, reload, onChanged, onClose } = props;
  const draft = useDraft({
    first: { condition: '', diagnosedOn: '', medications: '' },
    check: ({ condition }) => ({ ...(!condition && { condition: 'Choose a condition' }) }),
    wrong: 'Choose a condition.',
    save: ({ condition, diagnosedOn, medications }) =>
      departmentWorkspaceService.addNcdCondition(departmentId, enrolmentId, {
        condition,
        ...(diagnosedOn && { diagnosedOn }),
        ...(medications.trim() && { medications: medications.trim() }),
      }),
    reload,
    done: 'Added to the register.',
    onDone: () => {
      onChanged();
      onClose();
    },
  });
  const { values, change } = draft;
  const offered = catalogue.conditions.filter(
    ({ code }) => !patient.conditions.some(({ condition }) => condition === code),
  );
  return (
    <FormDialog title="Add a condition to the register" draft={draft} submit="Add" onClose={onClose}>
      <ClinicGrid>
        <ClinicField label="Condition">
          {id => (
            <SearchableSelect
              id={id}
              searchable
              placeholder="Choose a condition…"
              options={offered.map(({ code, label }) => ({ value: code, label }))}
              value={values.condition}
              onChange={condition => change({ condition })}
            />
          )}
        </ClinicField>
        <ClinicDateInput
          label="Diagnosed on"
          value={values.diagnosedOn}
          onChange={day => change({ diagnosedOn: day ?? '' })}
        />
        <ClinicTextInput
          label="Current medicines"
          area
          value={values.medications}
          onChange={medications => change({ medications })}
        />
      </ClinicGrid>
    </FormDialog>
  );
}

interface ChangeProps extends NcdViewProps {
  condition: NcdCondition;
  onClose: () => void;
}

const TARGETS = {
  bp: [
    { key: 'systolic', label: 'Target systolic', min: 80, max: 200, hint: 'Controlled below this' },
    { key: 'diastolic', label: 'Target diastolic', min: 40, max: 130, hint: 'Controlled below this' },
  ],
  glycaemia: [{ key: 'hba1c', label: 'Target HbA1c', min: 5, max: 12, hint: 'Controlled below this %' }],
} as const;

function EditCondition({ condition, onClose, ...props }: ChangeProps) {
  const { departmentId, enrolmentId, catalogue, reload, onChanged } = props;
  const known = catalogue.conditions.find(({ code }) => code === condition.condition);
  const fields = TARGETS[known?.measured as keyof typeof TARGETS] ?? [];
  const formOf = ({ status, medications, targets }: NcdCondition) => ({
    status,
    medications,
    targets: targets as Record<string, number | null | undefined>,
  });
  const draft = useDraft({
    first: formOf(condition),
    meanwhile: {
      read: async () => {
        const answer = await departmentWorkspaceService.ncdPatient(departmentId, enrolmentId);
        const now = ncdPatientOf(answer).conditions.find(({ _id }) => _id === condition._id);
        return now && formOf(now);
      },
      parts: [{ label: 'Status', fields: ['status'], text: form => CONDITION_STATUSES.label(form.status) }],
    },
    save: ({ status, medications, targets }) =>
      departmentWorkspaceService.updateNcdCondition(departmentId, enrolmentId, condition._id, {
        status,
        medications,
        targets: Object.fromEntries(Object.entries(targets).filter(([, value]) => typeof value === 'number')),
      }),
    reload,
    done: 'Condition updated.',
    onDone: () => {
      onChanged();
      onClose();
    },
  });
  const { values, change } = draft;
  return (
    <FormDialog title={known?.label || condition.condition} draft={draft} submit="Save" onClose={onClose}>
      <ClinicGrid>
        <ClinicSegmented
          label="Status"
          wide
          options={CONDITION_STATUSES.options}
          value={values.status}
          onChange={status => change({ status: status ?? values.status })}
        />
        <ClinicTextInput
          label="Medicines"
          area
          value={values.medications}
          onChange={medications => change({ medications })}
        />
        {fields.map(({ key, ...field }) => (
          <ClinicNumberInput
            key={key}
            {...field}
            value={values.targets[key]}
            onChange={value => change({ targets: { ...values.targets, [key]: value } })}
          />
        ))}
      </ClinicGrid>
      <Text size="sm" c="dimmed" mt="md">
        Leave a target blank to use the national default. To record that a condition has resolved, set its
        status — do not remove it.
      </Text>
    </FormDialog>
  );
}

function RemoveCondition({ condition, onClose, ...props }: ChangeProps) {
  const { departmentId, enrolmentId, catalogue, reload, onChanged } = props;
  const label =
    catalogue.conditions.find(({ code }) => code === condition.condition)?.label || condition.condition;
  const draft = useDraft({
    first: { reason: '' },
    check: ({ reason }) => ({
      ...(reason.trim().length < 3 && { reason: 'Enter at least three letters' }),
    }),
    save: ({ reason }) =>
      departmentWorkspaceService.voidNcdCondition(departmentId, enrolmentId, condition._id, reason.trim()),
    reload,
    done: 'Removed from the register.',
    onDone: () => {
      onChanged();
      onClose();
    },
  });
  return (
    <FormDialog
      title={`Remove ${label} from the register`}
      draft={draft}
      submit="Remove from register"
      danger
      cancel="Keep it"
      onClose={onClose}
    >
      <Textarea
        label="Remove reason"
        placeholder="Why was this entered by mistake?"
        maxLength={500}
        autosize
        minRows={2}
        {...draft.field('reason')}
      />
      <Text size="sm" c="dimmed" mt="md">
        Use this only for a mistake — the row is kept with your reason, never deleted. If the condition has
        resolved, use <b>Edit</b> and set the status instead.
      </Text>
    </FormDialog>
  );
}
