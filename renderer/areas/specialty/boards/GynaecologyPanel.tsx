/*
 * Shows a patient's cervical screens and current family planning method, and records both. One
 * load brings the list of screens and, if there is one, the planning record. Buttons in the cards
 * set the state that opens one of two dialogs, and each dialog saves through the department's
 * service. After a save the dialog closes, the record is loaded again and the parent is told. The
 * intake forms follow below, unless a support facility is set.
 */
import { Button, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { getSupportFacility } from '#areas/departments/services/departmentCalls';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { AssessmentDialog } from '#areas/forms/shared/AssessmentDialog';
import { isRecord, listOf } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import type { RecordBy } from '#core/kit/records';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { changesTo } from '../oncology/oncologyForms';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { IntakeFormsPanel } from '../shared/IntakeFormsPanel';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { planningOf, screenOf } from './boardRecords';
import { CYTOLOGY_RESULTS, FAMILY_PLANNING_METHODS, SCREEN_RESULTS, SCREENING_METHODS } from './boardWords';
import { planningForm, screenForm } from './recallForms';

type Screen = RecordBy<typeof screenOf>;
/**
 * Planning carries no record of its own, because the panel holds at most one. A screen is carried
 * only when an existing one is to be edited.
 */
type Open = { kind: 'planning' } | { kind: 'screen'; screen?: Screen };

/** What the recalls are made of: cervical screens with their treatment, and the method of family planning. */
export function GynaecologyPanel(props: SpecialtyPanelProps) {
  const { departmentId, enrolment, canEdit, onChanged } = props;
  // These two ids open the service calls and are also handed to the load hook, so a change of
  // enrolment concerns loading and saving alike.
  const of = [departmentId, enrolment._id] as const;
  const record = useSpecialtyLoad(async signal => {
    const answer = await departmentWorkspaceService.gynecologyPatient(...of, undefined, signal);
    // An answer without a planning record gives undefined here. The card treats that like the
    // method "none" and says that no method is recorded.
    return {
      screens: listOf<Parameters<typeof screenOf>[0]>(answer.screens).map(screenOf),
      planning: isRecord(answer.familyPlanning) ? planningOf(answer.familyPlanning) : undefined,
    };
  }, of);
  const [open, setOpen] = useState<Open>();
  // What the two dialogs have in common. The patient's id overrides the enrolment's _id, and does
  // so only because it is written after the spread.
  const dialog = {
    patient: { ...enrolment, _id: enrolment.patientId, id: enrolment.patientId },
    // Runs after either dialog has saved. Clearing the state first takes the dialog away at once,
    // while the reload goes on in the background without being awaited.
    onSaved: () => {
      setOpen(undefined);
      void record.reload();
      onChanged();
    },
    onClose: () => setOpen(undefined),
  };
  // An edited screen goes through changesTo with the opened screen as its base, together with its
  // id; a new one starts with today's date and is sent whole without an id. Family planning is
  // sent whole each time and has no id beyond the department and enrolment. Its dialog takes over
  // only the method, so the other fields aren't filled in from the last service.
  return (
    <Stack gap="md" align="stretch">
      <Loaded from={record} failed="The record of the women's clinic could not be loaded.">
        {({ screens, planning }) => (
          <>
            <PageCard
              title="Cervical screening"
              count={screens.length || undefined}
              flush={screens.length > 0}
              tools={
                canEdit && (
                  <Button size="xs" variant="light" onClick={() => setOpen({ kind: 'screen' })}>
                    + Record a screen
                  </Button>
                )
              }
            >
              {screens.length === 0 && <Text size="sm">Never screened here.</Text>}
              <Rows label="Cervical screens" rows={screens}>
                {screen => {
                  // Any result but "negative" counts as positive, even one this code doesn't know,
                  // so it errs towards asking for treatment. A positive screen without treatedOn
                  // is marked critical, reads "Not treated yet" and offers "Record treatment".
                  // Once the day is filled in, the mark goes and the button reads "Edit". Both
                  // labels open the same form.
                  const isPositive = screen.result !== 'negative';
                  return (
                    <Row
                      key={screen._id}
                      title={`${formatDay(screen.screenedOn)} · ${SCREENING_METHODS.label(screen.method)}`}
                      detail={[
                        screen.cytology && CYTOLOGY_RESULTS.label(screen.cytology),
                        isPositive &&
                          (screen.treatedOn ? `Treated ${formatDay(screen.treatedOn)}` : 'Not treated yet'),
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                      critical={isPositive && !screen.treatedOn}
                    >
                      <SCREEN_RESULTS.Badge of={screen.result} />
                      {canEdit && (
                        <Button
                          size="compact-sm"
                          variant="subtle"
                          onClick={() => setOpen({ kind: 'screen', screen })}
                        >
                          {isPositive && !screen.treatedOn ? 'Record treatment' : 'Edit'}
                        </Button>
                      )}
                    </Row>
                  );
                }}
              </Rows>
            </PageCard>
            <PageCard
              title="Family planning"
              tools={
                canEdit && (
                  <Button size="xs" variant="light" onClick={() => setOpen({ kind: 'planning' })}>
                    Record a service
                  </Button>
                )
              }
            >
              <Text size="sm">
                {planning && planning.method !== 'none' ? (
                  <>
                    {FAMILY_PLANNING_METHODS.label(planning.method)}, next service{' '}
                    <b>{formatDay(planning.nextDueOn)}</b>
                  </>
                ) : (
                  'No method is recorded.'
                )}
              </Text>
            </PageCard>
            {open?.kind === 'screen' && (
              <AssessmentDialog
                {...dialog}
                definition={screenForm}
                initialValues={open.screen ? { ...open.screen } : { screenedOn: today() }}
                onSubmit={({ data }) =>
                  departmentWorkspaceService.saveCervicalScreen(
                    ...of,
                    open.screen?._id,
                    open.screen ? changesTo(open.screen, data) : data,
                  )
                }
                done="Screen saved"
              />
            )}
            {open?.kind === 'planning' && (
              <AssessmentDialog
                {...dialog}
                definition={planningForm}
                initialValues={planning && { method: planning.method }}
                onSubmit={({ data }) => departmentWorkspaceService.saveFamilyPlanning(...of, data)}
                done="Family planning saved"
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
