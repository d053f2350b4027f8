import { allergyBeside } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { medicinesIn } from '#core/clinical/regimenText';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { PreferenceFacts } from '../shared/PreferenceFacts';
import { useBookingPatient } from '../shared/useBookingPatient';

/** Each antibiotic of a card by its own name; a text in which none is found is compared as it stands. */
function allergyToAny(antibiotics: string, allergies: AllergyState): string | undefined {
  const found = medicinesIn(antibiotics).known.flatMap(drug => allergyBeside({ drug }, allergies) ?? []);
  return found.length > 0 ? found.join('. ') : allergyBeside({ drug: antibiotics }, allergies);
}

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
          found && <PreferenceFacts of={found} allergy={allergyToAny(found.antibiotics, allergies)} />
        }
      </Loaded>
    </PageCard>
  );
}
