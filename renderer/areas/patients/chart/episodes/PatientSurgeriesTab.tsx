/*
 * Lists the operations of one patient and opens the operative report of the one that is clicked.
 * Bookings are loaded, stripped of those that did not take place, and drawn as cards whose texts
 * come from episodeRules. The clicked booking sits in state while PatientView is open; publishing
 * there reloads the list. The props type is shared with the admissions tab.
 */
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { BOOKING_STATES } from '#areas/theatre/vocabulary';
import { idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { OpenCounts } from '../../shared/cards/OpenCounts';
import { PatientView } from '../../shared/patientParts';
import { loadOperations } from '../../shared/record/recordReads';
import { EpisodeCard, EpisodesLoading } from './EpisodeCard';
import { caseDetail, reportLabel, theatreCases } from './episodeRules';

export interface EpisodesTabProps {
  patientId: string;
  /**
   * Both tabs take a missing value as true, so a caller has to pass false to forbid publishing.
   */
  canPublish?: boolean;
}

/** The patient's operations at this hospital, each with its report. */
export function PatientSurgeriesTab({ patientId, canPublish = true }: EpisodesTabProps) {
  // Handed to caseDetail, which writes the start of each operation in this zone.
  const zone = useRosterZone();
  const [open, setOpen] = useState<TheatreBooking>();
  const cases = useLoaded({
    choice: [patientId],
    // The filter runs inside the load, so the count in the title and the empty text go by what is
    // left. A patient whose only booking was cancelled gets a count of 0 and "No surgeries".
    load: async signal => (patientId ? theatreCases(await loadOperations(patientId, signal)) : []),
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
            size="small"
            title="No surgeries"
            description="This patient has no operating-theatre cases at this hospital."
          />
        }
      >
        {rows => (
          <ul>
            {rows.map(booking => {
              // No label means there is no report to open yet, and the card then gets no button at
              // all.
              const label = reportLabel(booking);
              return (
                <EpisodeCard
                  key={idOf(booking)}
                  badge={<BOOKING_STATES.Badge of={booking.status} />}
                  title={booking.procedureNameSnapshot || 'Procedure'}
                  marks={
                    <>
                      {booking.isEmergency && <Tag color="critical">EMG</Tag>} <OpenCounts of={booking} />
                    </>
                  }
                  detail={caseDetail(booking, zone)}
                  published={booking.reportPublishedAt && 'Report published'}
                  publishedBy={booking.reportPublishedByName}
                  open={label ? { label, onClick: () => setOpen(booking) } : undefined}
                />
              );
            })}
          </ul>
        )}
      </Loaded>
      {open && (
        <PatientView
          view="operativeReport"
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
