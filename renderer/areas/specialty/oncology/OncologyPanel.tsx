import { Alert, Button, Stack } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { AssessmentDialog } from '#areas/forms/shared/AssessmentDialog';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ChemotherapyCyclesTable } from './ChemotherapyCyclesTable';
import { changesTo, courseForm, tumourForm } from './oncologyForms';
import {
  type ChemotherapyCourse,
  oncologyCatalogueOf,
  oncologyPatientOf,
  type TumourRecord,
} from './oncologyRecords';
import {
  DIAGNOSIS_BASES,
  DISEASE_STATUSES,
  findStageMismatch,
  formatTnm,
  LATERALITIES,
  SYSTEMIC_MODALITIES,
  TREATMENT_INTENTS,
  TREATMENT_MODALITIES,
  TREATMENT_PLAN_STATUSES,
} from './oncologyWords';
import './oncology.css';

type Open = { kind: 'tumour'; tumour?: TumourRecord } | { kind: 'course'; course?: ChemotherapyCourse };

/** A patient with cancer: the tumour, what the tumour board said, and the courses of treatment. */
export function OncologyPanel(props: SpecialtyPanelProps) {
  const { departmentId, enrolment, canEdit, onChanged, autoAddTumour = false } = props;
  const of = [departmentId, enrolment._id] as const;
  const record = useSpecialtyLoad(async signal => {
    const [catalogue, patient] = await Promise.all([
      departmentWorkspaceService.oncologyCatalogue(departmentId, undefined, signal),
      departmentWorkspaceService.oncologyPatient(...of, undefined, signal),
    ]);
    return { catalogue: oncologyCatalogueOf(catalogue), patient: oncologyPatientOf(patient) };
  }, of);
  // Both may say something above the cycles, and would push their buttons down.
  const notes = [useLatestWeight(enrolment.patientId), useCriticalResults(enrolment.patientId)];
  const [open, setOpen] = useState<Open | undefined>(
    autoAddTumour && canEdit ? { kind: 'tumour' } : undefined,
  );
  const write = useAction((send: () => Promise<unknown>, _done: string) => send().then(() => _done), {
    reload: record,
    done: said => said,
    onDone: onChanged,
    // A colleague may have been faster, or only the answer was lost.
    onFailed: () => void record.reload(),
  });
  const close = () => setOpen(undefined);
  const saved = () => {
    close();
    void record.reload();
    onChanged();
  };
  const patient = { ...enrolment, _id: enrolment.patientId, id: enrolment.patientId };
  return (
    <Loaded from={record} also={notes} failed="The cancer record could not be loaded.">
      {({ catalogue, patient: { tumours, courses } }) => (
        <Stack gap="md" align="stretch">
          <ActionError of={write} />
          {tumours.length === 0 && (
            <PageCard title="No tumour is registered yet">
              The registry counts this patient once the tumour is entered.
            </PageCard>
          )}
          {tumours.map(tumour => (
            <Tumour
              key={tumour._id}
              of={tumour}
              onEdit={canEdit ? () => setOpen({ kind: 'tumour', tumour }) : undefined}
            />
          ))}
          {courses.map(course => {
            const given = course.cycles.filter(({ status }) => status === 'given').length;
            const isSystemic = SYSTEMIC_MODALITIES.some(each => each === course.modality);
            return (
              <PageCard
                key={course._id}
                title={course.regimen || TREATMENT_MODALITIES.label(course.modality)}
                flush
                tools={
                  <div className="ch-tools">
                    {isSystemic && (
                      <span>
                        <b>{course.plannedCycles ? `${given} of ${course.plannedCycles}` : given}</b> cycles
                        given
                      </span>
                    )}
                    <TREATMENT_PLAN_STATUSES.Badge of={course.status} />
                    {canEdit && (
                      <Button size="xs" variant="subtle" onClick={() => setOpen({ kind: 'course', course })}>
                        Edit
                      </Button>
                    )}
                  </div>
                }
              >
                {(isSystemic || course.cycles.length > 0) && (
                  <ChemotherapyCyclesTable
                    departmentId={departmentId}
                    enrolment={enrolment}
                    patient={patientName(enrolment)}
                    course={course}
                    catalogue={catalogue}
                    canEdit={canEdit}
                    run={write.run}
                    busy={write.busy}
                  />
                )}
              </PageCard>
            );
          })}
          {canEdit && (
            <div className="ch-add">
              <Button variant="light" onClick={() => setOpen({ kind: 'tumour' })}>
                + Tumour
              </Button>
              <Button variant="light" onClick={() => setOpen({ kind: 'course' })}>
                + Course of treatment
              </Button>
            </div>
          )}
          {open?.kind === 'tumour' && (
            <AssessmentDialog
              definition={tumourForm(catalogue)}
              title={open.tumour ? 'Edit the tumour' : 'Register a tumour'}
              patient={patient}
              initialValues={open.tumour && { ...open.tumour }}
              onSubmit={({ data }) =>
                departmentWorkspaceService.saveTumour(
                  ...of,
                  open.tumour?._id,
                  open.tumour ? changesTo(open.tumour, data) : data,
                )
              }
              done="Tumour saved"
              onSaved={saved}
              onClose={close}
            />
          )}
          {open?.kind === 'course' && (
            <AssessmentDialog
              definition={courseForm}
              title={open.course ? 'Edit the course' : 'Plan a course of treatment'}
              patient={patient}
              initialValues={open.course && { ...open.course, cycles: undefined }}
              onSubmit={({ data }) =>
                departmentWorkspaceService.saveTreatmentCourse(
                  ...of,
                  open.course?._id,
                  open.course ? changesTo({ ...open.course, cycles: undefined }, data) : data,
                )
              }
              done="Course saved"
              onSaved={saved}
              onClose={close}
            />
          )}
        </Stack>
      )}
    </Loaded>
  );
}

function Tumour({ of: tumour, onEdit }: { of: TumourRecord; onEdit?: () => void }) {
  const { siteLabel, topography, laterality, morphologyLabel, morphology, stage, diagnosisDate } = tumour;
  const { mdtDecision, mdtDiscussion } = tumour;
  const hasSide = ['left', 'right', 'bilateral'].includes(laterality);
  const title = [
    [siteLabel || topography, hasSide && LATERALITIES.label(laterality).toLowerCase()]
      .filter(Boolean)
      .join(', '),
    morphologyLabel || morphology,
  ];
  const mismatch = findStageMismatch({ decision: mdtDecision, discussion: mdtDiscussion }, tumour);
  return (
    <PageCard
      title={title.filter(Boolean).join(' · ')}
      tools={
        <div className="ch-tools">
          <DISEASE_STATUSES.Badge of={tumour.diseaseStatus || 'unknown'} />
          {onEdit && (
            <Button size="xs" variant="subtle" onClick={onEdit}>
              Edit
            </Button>
          )}
        </div>
      }
    >
      <FactList
        facts={[
          ['Stage', [stage || 'Not staged', formatTnm(tumour)].filter(Boolean).join(' · ')],
          [
            'Diagnosed',
            [
              diagnosisDate && formatDay(diagnosisDate),
              tumour.diagnosisBasis && DIAGNOSIS_BASES.label(tumour.diagnosisBasis).toLowerCase(),
            ]
              .filter(Boolean)
              .join(', '),
          ],
          ['Intent', TREATMENT_INTENTS.label(tumour.intent)],
          ['Registry number', tumour.registryNumber || 'Not yet'],
          ['Tumour board', [mdtDecision, mdtDiscussion].filter(Boolean).join(' – '), true],
        ]}
      />
      {mismatch && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />} mt="sm">
          The tumour board speaks of stage <b>{mismatch.note}</b>, the record of <b>{mismatch.record}</b>
          {mismatch.tnm && ` (${mismatch.tnm})`}. One of them is out of date.
        </Alert>
      )}
    </PageCard>
  );
}
