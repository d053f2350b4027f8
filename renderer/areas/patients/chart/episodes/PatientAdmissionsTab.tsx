/*
 * Lists the stays of one patient and opens the discharge summary of the one that is clicked. Rows
 * come from loadAdmissions through useLoaded, and Loaded picks between placeholder, failure, empty
 * text and list. A click puts the stay into state, which mounts PatientView; publishing there
 * reloads the list, and closing clears the state. The wording of a row comes from episodeRules.
 */
import { useState } from 'react';
import type { Stay } from '#areas/inpatient/services/stay';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PatientView } from '../../shared/patientParts';
import { loadAdmissions } from '../../shared/usePresentVisit';
import { EpisodeCard, EpisodesLoading } from './EpisodeCard';
import { admissionDetail, admissionStatus, summaryLabel } from './episodeRules';
import type { EpisodesTabProps } from './PatientSurgeriesTab';

/** The patient's stays in this hospital's wards, each with its discharge summary. */
export function PatientAdmissionsTab({ patientId, canPublish = true }: EpisodesTabProps) {
  // The stay as it was when its button was clicked. A reload of the list does not replace this
  // object, so an open view keeps its admission until it is closed.
  const [open, setOpen] = useState<Stay>();
  const admissions = useLoaded({
    choice: [patientId],
    // Without a patient id no request is made: the empty list resolves at once and leads to "No
    // admissions" and not to a failure.
    load: signal => (patientId ? loadAdmissions(patientId, signal) : Promise.resolve([])),
    changes: ['admissions'],
  });
  return (
    <PageCard title="Admissions" count={admissions.data?.length} flush>
      <Loaded
        from={admissions}
        failed="The admissions could not be loaded."
        skeleton={<EpisodesLoading says="Loading admissions…" />}
        empty={
          <EmptyState
            size="small"
            title="No admissions"
            description="This patient has no inpatient admissions at this hospital."
          />
        }
      >
        {rows => (
          <ul>
            {rows.map(admission => (
              <EpisodeCard
                key={admission._id}
                badge={<admissionStatus.Badge of={admission.status} />}
                title={admission.admissionNumber || 'Admission'}
                detail={admissionDetail(admission)}
                diagnosis={admission.finalDiagnosis || admission.provisionalDiagnosis}
                published={admission.dischargeSummaryPublishedAt && 'Summary published'}
                publishedBy={admission.dischargeSummaryPublishedByName}
                open={{ label: summaryLabel(admission), onClick: () => setOpen(admission) }}
              />
            ))}
          </ul>
        )}
      </Loaded>
      {open && (
        <PatientView
          view="dischargeSummary"
          admissionId={open._id}
          admission={open}
          patientId={patientId}
          canPublish={canPublish}
          onPublished={() => void admissions.reload()}
          onClose={() => setOpen(undefined)}
        />
      )}
    </PageCard>
  );
}
