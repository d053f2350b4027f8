/*
 * Shows one patient's eye examinations and operations, and lets those with edit rights add to
 * them. The record is loaded once for the department and enrolment and mapped into two lists, each
 * drawn in its own card. A single piece of state says which dialog is open, so the two dialogs
 * can't be open together. Saving closes the dialog, loads the record again and tells the parent.
 * Operations can be edited later, while examinations can only be added.
 */
import { Button, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { getSupportFacility } from '#areas/departments/services/departmentCalls';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { AssessmentDialog } from '#areas/forms/shared/AssessmentDialog';
import { listOf } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import type { RecordBy } from '#core/kit/records';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { changesTo } from '../oncology/oncologyForms';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { IntakeFormsPanel } from '../shared/IntakeFormsPanel';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { eyeExamOf, eyeOperationOf } from './boardRecords';
import { IMPAIRMENTS, WAITLIST_STATUSES } from './boardWords';
import { eyeExamForm, eyeOperationForm } from './recallForms';

type Exam = RecordBy<typeof eyeExamOf>;
type Operation = RecordBy<typeof eyeOperationOf>;
/**
 * The kind picks the dialog. An operation that comes with it is the one to edit; without one, the
 * dialog lists a new operation.
 */
type Open = { kind: 'exam' } | { kind: 'operation'; operation?: Operation };

/**
 * With neither eye known the result is falsy, and the callers' filter drops it. With one eye
 * known, the other shows a dash: a right pressure of 18 alone gives "pressure R 18 · L — mmHg".
 */
const eyesText = (name: string, right: unknown, left: unknown, unit = '') =>
  (right || left) && `${name} R ${right || '—'} · L ${left || '—'}${unit}`;

/**
 * Parts that are missing leave no stray separator behind, since falsy ones are filtered out before
 * the join. An examination with nothing but notes reads as the notes alone.
 */
const examText = ({ vaRight, vaLeft, iopRight, iopLeft, notes }: Exam) =>
  [eyesText('VA', vaRight, vaLeft), eyesText('pressure', iopRight, iopLeft, ' mmHg'), notes]
    .filter(Boolean)
    .join(' · ');

/**
 * The status decides which date belongs in the text: the planned day while scheduled, the actual
 * day once done. A finished operation without a later VA says so, which keeps the outstanding
 * measurement in view. With 6/60 before and 6/12 after, the text ends in "VA before 6/60 · after
 * 6/12".
 */
const operationText = ({ status, scheduledFor, doneOn, preOpVa, postOpVa }: Operation) =>
  [
    WAITLIST_STATUSES.label(status),
    status === 'scheduled' && formatDay(scheduledFor),
    status === 'done' && formatDay(doneOn),
    preOpVa && `VA before ${preOpVa}`,
    status === 'done' && (postOpVa ? `after ${postOpVa}` : 'VA after it not recorded yet'),
  ]
    .filter(Boolean)
    .join(' · ');

/** A patient's eyes as they were examined, and the operations for which they wait. */
export function EyeCarePanel(props: SpecialtyPanelProps) {
  const { departmentId, enrolment, canEdit, onChanged } = props;
  // The pair is both the leading arguments of the service calls and the second argument of the
  // load hook, so reading and saving concern the same enrolment. As a const tuple it can be spread
  // into fixed parameters.
  const of = [departmentId, enrolment._id] as const;
  const record = useSpecialtyLoad(async signal => {
    const answer = await departmentWorkspaceService.eyePatient(...of, undefined, signal);
    return {
      exams: listOf<Parameters<typeof eyeExamOf>[0]>(answer.exams).map(eyeExamOf),
      operations: listOf<Parameters<typeof eyeOperationOf>[0]>(answer.operations).map(eyeOperationOf),
    };
  }, of);
  const [open, setOpen] = useState<Open>();
  // Both dialogs spread these props. The ids must come after the enrolment's own fields: its _id
  // is that of the enrolment, and the dialog has to be given the patient's.
  const dialog = {
    patient: { ...enrolment, _id: enrolment.patientId, id: enrolment.patientId },
    onSaved: () => {
      setOpen(undefined);
      // The reload isn't awaited, so the dialog closes and the parent is told before the fresh
      // lists have arrived.
      void record.reload();
      onChanged();
    },
    onClose: () => setOpen(undefined),
  };
  // The dialogs stand inside the loaded content, so neither can be drawn before there is a record.
  // A new operation starts as waiting and routine and is sent whole, with no id. An edited one
  // starts from a copy of its fields, and changesTo compares the entered data with the operation
  // as it was when opened, so that object must stay unaltered.
  return (
    <Stack gap="md" align="stretch">
      <Loaded from={record} failed="The record of the eye clinic could not be loaded.">
        {({ exams, operations }) => (
          <>
            <PageCard
              title="Examinations"
              count={exams.length || undefined}
              flush={exams.length > 0}
              tools={
                canEdit && (
                  <Button size="xs" variant="light" onClick={() => setOpen({ kind: 'exam' })}>
                    + Record an examination
                  </Button>
                )
              }
            >
              {exams.length === 0 && <Text size="sm">Not examined here yet.</Text>}
              <Rows label="Examinations" rows={exams} pageSize={5}>
                {exam => (
                  <Row key={exam._id} title={formatDay(exam.examinedOn)} detail={examText(exam)}>
                    {exam.impairment && <IMPAIRMENTS.Badge of={exam.impairment} />}
                  </Row>
                )}
              </Rows>
            </PageCard>
            <PageCard
              title="Operations"
              count={operations.length || undefined}
              flush={operations.length > 0}
              tools={
                canEdit && (
                  <Button size="xs" variant="light" onClick={() => setOpen({ kind: 'operation' })}>
                    + List for surgery
                  </Button>
                )
              }
            >
              {operations.length === 0 && <Text size="sm">Not listed for any operation.</Text>}
              <Rows label="Operations" rows={operations}>
                {operation => (
                  <Row
                    key={operation._id}
                    title={`${operation.procedure} · ${operation.eye}`}
                    detail={operationText(operation)}
                    done={operation.status === 'removed'}
                  >
                    {canEdit && (
                      <Button
                        size="compact-sm"
                        variant="subtle"
                        onClick={() => setOpen({ kind: 'operation', operation })}
                      >
                        Edit
                      </Button>
                    )}
                  </Row>
                )}
              </Rows>
            </PageCard>
            {open?.kind === 'exam' && (
              <AssessmentDialog
                {...dialog}
                definition={eyeExamForm}
                initialValues={{ examinedOn: today() }}
                onSubmit={({ data }) => departmentWorkspaceService.addEyeExam(...of, data)}
                done="Examination saved"
              />
            )}
            {open?.kind === 'operation' && (
              <AssessmentDialog
                {...dialog}
                definition={eyeOperationForm}
                initialValues={
                  open.operation ? { ...open.operation } : { status: 'waiting', priority: 'routine' }
                }
                onSubmit={({ data }) =>
                  departmentWorkspaceService.saveEyeOperation(
                    ...of,
                    open.operation?._id,
                    open.operation ? changesTo(open.operation, data) : data,
                  )
                }
                done="Operation saved"
              />
            )}
          </>
        )}
      </Loaded>
      {/* Forms are those of one's own facility. */}
      {!getSupportFacility() && <IntakeFormsPanel {...props} />}
    </Stack>
  );
}
