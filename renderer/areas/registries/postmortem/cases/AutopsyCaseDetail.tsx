/*
 * Loads one case by id and draws it for an administrator: the patient bar, the actions its status
 * permits, the facts of the death and the assignment, the timeline and the findings. The exported
 * component owns the loading and passes the loaded case, together with the loading state, to the
 * inner one, which therefore can count on data being there. Choosing a doctor, opening the death
 * and going back are left to the callbacks of the parent. Status changes run through
 * StatusActions, which gets the loading state as its reload target.
 */
import { Alert, Button } from '@mantine/core';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import type { Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { actionsIn } from '#ui/dialogs/statusActions';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import type { PostmortemCase } from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import { UNEXAMINED_STATUSES } from '../../services/postmortemStatuses';
import { POSTMORTEM_PRIORITIES, POSTMORTEM_STATUSES } from '../../vocabulary';
import { AutopsyReportModal } from '../report/AutopsyReportModal';
import { AutopsyFindingsView } from './AutopsyFindingsView';
import { AutopsyTimeline } from './AutopsyTimeline';
import { AUTOPSY_ADMIN_ACTIONS } from './autopsyActions';

interface AutopsyCaseDetailProps {
  id: string;
  onBack: () => void;
  /** Opens the choice of the doctor. */
  onAssign: (found: PostmortemCase) => void;
  onOpenDeath: (deathId: string) => void;
}

/** One case as the administrator decides about it. */
export function AutopsyCaseDetail({ id, ...props }: AutopsyCaseDetailProps) {
  // The id is the choice the load depends on. Changes to deaths are listened for as well, because
  // the case carries parts of its death record and the panels below show them.
  const loaded = useLoaded({
    choice: [id],
    load: signal => postmortemService.getById(id, signal),
    changes: ['postmortems', 'deaths'],
  });
  // Data wins over any error: once a case is there it stays on screen, and a reload that fails is
  // reported by Oldness inside the case view. Testing the error first would take the case away
  // from the reader.
  if (loaded.data) return <Case {...props} found={loaded.data} loaded={loaded} />;
  // Reached only without data, so while loading or after a failed first load. The back button is
  // repeated here because the patient bar that normally carries it needs a case.
  return (
    <>
      <Button variant="default" mb="md" onClick={props.onBack}>
        ← Back to autopsies
      </Button>
      <PageCard>
        <Loaded from={loaded} failed="Could not load this autopsy.">
          {() => null}
        </Loaded>
      </PageCard>
    </>
  );
}

/**
 * The statuses with a report button. A case that is merely 'completed' isn't among them, so its
 * report is not offered before the review.
 */
const WITH_REPORT = ['reviewed', 'finalized'];
const dayOf = (moment: string) => formatDay(moment, 'short');

type CaseProps = Omit<AutopsyCaseDetailProps, 'id'> & {
  found: PostmortemCase;
  loaded: LoadedState<PostmortemCase>;
};

/**
 * Works on a case that is surely loaded, so its hooks can use the case without guards. It would
 * break the order of hooks to merge it into the parent below the early return.
 */
function Case({ found, loaded, onBack, onAssign, onOpenDeath }: CaseProps) {
  // Undefined means that the report dialog is closed. Otherwise the value is the mode in which it
  // opens: 'view' if the case had a report document at the click, 'generate' if not.
  const [reportMode, setReportMode] = useState<'view' | 'generate'>();
  const { deathRecord, status } = found;
  // The patient is spread last, so a deceasedDate of its own overrides the date taken from the
  // death record. Swapping the two would reverse that.
  const patient = useWholePatient<Fields>({ deceasedDate: deathRecord.dateOfDeath, ...found.patient });
  const allergies = usePatientAllergies(patient);
  const doctor = found.assignedDoctorName || 'Not assigned';
  // The doctor button shows only for statuses in UNEXAMINED_STATUSES, and an existing doctor turns
  // "Assign" into "Reassign". For the death, deathRecordId comes first and the id of the embedded
  // record is the fallback; with neither, no "Open record" button is drawn. The findings view is
  // keyed by the case id, so a different case starts with fresh accordion state instead of
  // inheriting the opened sections.
  return (
    <>
      <PatientBar
        patient={patient}
        {...allergies}
        onBack={onBack}
        backLabel="Back to autopsies"
        badge={
          <>
            <Tag>Case {found.caseNumber}</Tag> <POSTMORTEM_PRIORITIES.Badge of={found.priority} />{' '}
            <POSTMORTEM_STATUSES.Badge of={status} />
          </>
        }
      />
      <Oldness from={loaded} failed="The autopsy could not be loaded." />
      <div className="pm-actions">
        {UNEXAMINED_STATUSES.includes(status) && (
          <Button
            size="xs"
            variant={found.assignedDoctorId ? 'default' : undefined}
            onClick={() => onAssign(found)}
          >
            {found.assignedDoctorId ? 'Reassign doctor' : 'Assign doctor'}
          </Button>
        )}
        {WITH_REPORT.includes(status) && (
          <Button
            size="xs"
            variant="default"
            onClick={() => setReportMode(found.reportDocumentId ? 'view' : 'generate')}
          >
            {found.reportDocumentId ? 'View / download report' : 'Generate report'}
          </Button>
        )}
        <StatusActions
          of={found}
          actions={actionsIn(AUTOPSY_ADMIN_ACTIONS, status)}
          about={`${found.name} · case ${found.caseNumber}`}
          reload={loaded}
        />
      </div>
      {status === 'cancelled' && found.cancelledReason && (
        <Alert color="gray" mb="md">
          Cancelled {dayOf(found.cancelledAt)} — {found.cancelledReason}
        </Alert>
      )}
      <div className="pm-panels">
        <PageCard
          title="Death summary"
          tools={
            (found.deathRecordId || deathRecord._id) && (
              <Button
                size="compact-sm"
                variant="subtle"
                onClick={() => onOpenDeath(found.deathRecordId || deathRecord._id)}
              >
                Open record
              </Button>
            )
          }
        >
          <FactList
            facts={[
              ['Date of death', dayOf(deathRecord.dateOfDeath)],
              ['Place', deathRecord.placeOfDeath || '—'],
              ['Cause of death', deathRecord.causeOfDeath || '—', true],
              ['Manner', deathRecord.mannerOfDeath || '—'],
              [
                'Certificate',
                deathRecord.certificateWithheld
                  ? `Withheld · ${deathRecord.certificateWithheldReason}`
                  : 'Not withheld',
                true,
              ],
            ]}
          />
        </PageCard>
        <PageCard title="Assignment">
          <FactList
            facts={[
              ['Examining doctor', doctor],
              ['Assigned', dayOf(found.assignedAt)],
              ['Pronouncing doctor', found.previousDoctorName || '—'],
              ['Requested', dayOf(found.requestedAt)],
              ['Reason', found.reason || '—', true],
            ]}
          />
        </PageCard>
        <PageCard title="Timeline">
          <AutopsyTimeline history={found.history} />
        </PageCard>
      </div>
      <AutopsyFindingsView key={found._id} found={found} />
      {reportMode && (
        <AutopsyReportModal
          postmortemId={found._id}
          mode={reportMode}
          canRegenerate
          onClose={() => setReportMode(undefined)}
        />
      )}
    </>
  );
}
