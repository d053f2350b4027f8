import { useState } from 'react';
import {
  operatingTheatresService,
  type TheatreBooking,
} from '#areas/theatre/services/operatingTheatresService';
import { localCache } from '#core/cache/localCache';
import { asText, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { OperativeReport } from '../../shared/OperativeReport';
import { idsOf, isOfPatient } from '../chartReads';
import { EpisodeCard, EpisodesLoading } from './EpisodeCard';
import { caseDetail, reportLabel, theatreCases, theatreStatus } from './episodeRules';

export interface EpisodesTabProps {
  patientId: string;
  canPublish?: boolean;
}

async function loadCases(patientId: string, signal: AbortSignal): Promise<TheatreBooking[]> {
  const query = { patientId, limit: 100, sort: 'desc' };
  const answer = await operatingTheatresService.getBookingsPaged(query, signal);
  const found = listOf<TheatreBooking>(answer, 'bookings');
  if (!isRecord(answer) || !answer._offlineCache) return theatreCases(found);
  // Other screens may have seen bookings of this patient that this list's own copy lacks.
  const known = new Set(found.map(idOf));
  const ids = await idsOf(patientId);
  const others = localCache
    .getCollection('theatreBookings')
    .filter(booking => isOfPatient(booking, ids) && !known.has(idOf(booking)));
  return theatreCases([...found, ...(others as TheatreBooking[])]);
}

/** The patient's operations at this hospital, each with its report. */
export function PatientSurgeriesTab({ patientId, canPublish = true }: EpisodesTabProps) {
  const [open, setOpen] = useState<TheatreBooking>();
  const cases = useLoaded({
    choice: [patientId],
    load: signal => (patientId ? loadCases(patientId, signal) : Promise.resolve([])),
    changes: ['theatreBookings'],
  });
  return (
    <PageCard title="Surgeries" count={cases.data?.length} flush>
      <Loaded
        from={cases}
        failed="The surgeries could not be loaded."
        skeleton={<EpisodesLoading says="Loading surgeries…" />}
        empty={
          <EmptyState
            type="data"
            size="small"
            title="No surgeries"
            description="This patient has no operating-theatre cases at this hospital."
          />
        }
      >
        {rows => (
          <ul className="pst-list">
            {rows.map(booking => {
              const label = reportLabel(booking);
              return (
                <EpisodeCard
                  key={idOf(booking)}
                  badge={<theatreStatus.Badge of={keyOf(booking.status)} />}
                  title={asText(firstOf(booking.procedureNameSnapshot, booking.procedureName)) || 'Procedure'}
                  marks={booking.isEmergency === true && <Tag color="critical">EMG</Tag>}
                  detail={caseDetail(booking)}
                  published={booking.reportPublishedAt && 'Report published'}
                  publishedBy={asText(booking.reportPublishedByName)}
                  open={label ? { label, onClick: () => setOpen(booking) } : undefined}
                />
              );
            })}
          </ul>
        )}
      </Loaded>
      {open && (
        <OperativeReport
          bookingId={idOf(open)}
          booking={open}
          canPublish={canPublish}
          onPublished={() => void cases.reload()}
          onClose={() => setOpen(undefined)}
        />
      )}
    </PageCard>
  );
}
