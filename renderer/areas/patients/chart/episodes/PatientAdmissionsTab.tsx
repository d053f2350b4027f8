import { useState } from 'react';
import {
  type Admission,
  admissionsOf,
  inpatientAdmissionsService,
} from '#areas/inpatient/services/inpatientAdmissionsService';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { newestFirst } from '../chartDates';
import { idsOf, isOfPatient } from '../chartReads';
import { DischargeSummaryModal } from '../laterViews';
import { EpisodeCard, EpisodesLoading } from './EpisodeCard';
import { admissionDetail, admissionStatus, summaryLabel } from './episodeRules';
import type { EpisodesTabProps } from './PatientSurgeriesTab';

async function loadAdmissions(patientId: string, signal: AbortSignal): Promise<Admission[]> {
  const query = { patientId, limit: 50, status: 'all', _noMerge: true };
  const found = admissionsOf(await inpatientAdmissionsService.getAll(query, signal));
  const ids = await idsOf(patientId);
  return newestFirst(
    found.filter(admission => isOfPatient(admission, ids) !== false),
    admission => admission.admissionDate,
  );
}

/** The patient's stays in this hospital's wards, each with its discharge summary. */
export function PatientAdmissionsTab({ patientId, canPublish = true }: EpisodesTabProps) {
  const [open, setOpen] = useState<Admission>();
  const admissions = useLoaded({
    choice: [patientId],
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
            type="data"
            size="small"
            title="No admissions"
            description="This patient has no inpatient admissions at this hospital."
          />
        }
      >
        {rows => (
          <ul className="pst-list">
            {rows.map(admission => (
              <EpisodeCard
                key={idOf(admission)}
                badge={<admissionStatus.Badge of={keyOf(admission.status)} />}
                title={admission.admissionNumber || 'Admission'}
                detail={admissionDetail(admission)}
                diagnosis={firstOf(admission.finalDiagnosis, admission.provisionalDiagnosis)}
                published={admission.dischargeSummaryPublishedAt && 'Summary published'}
                publishedBy={asText(admission.dischargeSummaryPublishedByName)}
                open={{ label: summaryLabel(admission), onClick: () => setOpen(admission) }}
              />
            ))}
          </ul>
        )}
      </Loaded>
      {open && (
        <DischargeSummaryModal
          admissionId={idOf(open)}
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
