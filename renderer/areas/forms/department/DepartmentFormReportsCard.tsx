import { Button, Select } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { useState } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { statusOf } from '#core/http/ApiError';
import { addDays } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { Dialog } from '#ui/dialogs/Dialog';
import { saveFile } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { departmentFormsService, type ReportedForm } from '../services/departmentForms';
import { exportName, monthText, reportText } from './departmentFormWords';

const PERIODS = [30, 90, 365].map(days => ({ value: String(days), label: `Last ${days} days` }));

const columns: Column<ReportedForm>[] = [
  {
    id: 'form',
    title: 'Form',
    value: ({ name }) => name,
    cell: ({ name, restricted }) => (
      <>
        {name}
        {restricted && (
          <span title="Kept inside the department">
            {' '}
            <IconLock size={13} aria-label="Kept inside the department" />
          </span>
        )}
      </>
    ),
  },
  { id: 'entries', title: 'Entries', value: ({ entries }) => entries, width: 90 },
  { id: 'patients', title: 'Patients', value: ({ patients }) => patients, width: 90 },
  {
    id: 'signed',
    title: 'Signed',
    value: ({ signedPct }) => signedPct,
    cell: ({ signedPct }) => (signedPct === undefined ? '—' : `${signedPct}%`),
    width: 90,
  },
  {
    id: 'months',
    title: 'By month',
    whole: true,
    value: ({ byMonth }) =>
      byMonth.map(({ month, entries }) => `${monthText(month)}: ${entries ?? '—'}`).join(' · '),
    sortable: false,
  },
];

/** What was filled in a department on its forms, with the entries to take along. */
export function DepartmentFormReportsCard({ departmentId }: { departmentId: string }) {
  const [days, setDays] = useState('90');
  const [answers, setAnswers] = useState<ReportedForm>();
  const to = useToday();
  const period = { from: addDays(to, 1 - Number(days)), to };
  const report = useLoaded({
    choice: [departmentId],
    view: [period.from, period.to],
    load: signal => departmentFormsService.report(departmentId, period, signal),
  });
  const save = useAction(
    async ({ formCode }: ReportedForm) => {
      const name = exportName(formCode, period);
      const content = await departmentFormsService.exportCsv(departmentId, formCode, period);
      return (await saveFile({ name, content })) ? name : '';
    },
    {
      done: name => (name ? `Saved ${name}. The export is recorded in the audit log.` : ''),
      failed: 'Could not export.',
    },
  );
  const isRefused = statusOf(report.error) === 403;
  return (
    <PageCard
      title="Forms filled here"
      flush
      tools={
        !isRefused && (
          <Select
            size="xs"
            aria-label="Period"
            allowDeselect={false}
            data={PERIODS}
            value={days}
            onChange={value => value && setDays(value)}
          />
        )
      }
    >
      {isRefused ? (
        <p className="fd-text">
          You need export access in this department to see its form reports. Ask its Department Admin.
        </p>
      ) : report.error && !report.data && !report.loading ? (
        <LoadFailed
          what="The report could not be loaded."
          error={new Error(describePolicyError(report.error))}
          onRetry={report.reload}
        />
      ) : (
        <Loaded
          from={report}
          isEmpty={({ forms }) => forms.length === 0}
          empty="No forms filled in this department in the period."
        >
          {data => (
            <>
              <p className="fd-text">{reportText(data)}</p>
              <ActionError of={save} />
              <DataTable
                label="Forms filled here"
                rows={data.forms}
                rowKey={({ formCode }) => formCode}
                columns={columns}
                actions={form => [
                  form.breakdowns.length > 0 && { label: 'Answers', onClick: () => setAnswers(form) },
                  { label: 'Export CSV', disabled: save.busy, onClick: () => void save.run(form) },
                ]}
              />
            </>
          )}
        </Loaded>
      )}
      {answers && <AnswersDialog form={answers} onClose={() => setAnswers(undefined)} />}
    </PageCard>
  );
}

/** How often each choice was answered. */
function AnswersDialog({ form, onClose }: { form: ReportedForm; onClose: () => void }) {
  return (
    <Dialog
      title={`Answers: ${form.name}`}
      size={560}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      {form.breakdowns.map(({ label, answers }) => {
        const most = Math.max(1, ...answers.map(({ count = 0 }) => count));
        return (
          <section key={label} className="fd-answers">
            <h3>{label}</h3>
            {answers.map(answer => (
              <div key={answer.label}>
                <span>{answer.label}</span>
                <i style={{ width: `${(100 * (answer.count ?? 0)) / most}%` }} />
                <b>{answer.count ?? '—'}</b>
              </div>
            ))}
          </section>
        );
      })}
    </Dialog>
  );
}
