import { allergyBeside } from '#areas/pharmacy/services/medicineChecks';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { PreferenceFacts } from '../shared/PreferenceFacts';
import { useBookingPatient } from '../shared/useBookingPatient';

/** How the surgeon of this operation likes it set up, where they have a card for it. */
export function CasePreferences({ booking }: { booking: TheatreBooking }) {
  const { surgeonId, surgeonNameSnapshot, procedureNameSnapshot } = booking;
  const card = useLoaded({
    choice: [surgeonId, procedureNameSnapshot],
    when: surgeonId !== '' && procedureNameSnapshot !== '',
    load: async signal => ({
      found: await operatingTheatresService.lookupPreferenceCard(surgeonId, procedureNameSnapshot, signal),
    }),
    changes: ['preferenceCards'],
  });
  const { allergies } = useBookingPatient(booking);
  if (card.waiting || card.loading || (card.data && !card.data.found)) return null;
  return (
    <PageCard title={`Preference card of ${surgeonNameSnapshot || 'the surgeon'}`}>
      <Loaded from={card} failed="The surgeon's preference card could not be loaded.">
        {({ found }) =>
          found && (
            <PreferenceFacts of={found} allergy={allergyBeside({ drug: found.antibiotics }, allergies)} />
          )
        }
      </Loaded>
    </PageCard>
  );
}
