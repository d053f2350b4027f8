import { Checkbox } from '@mantine/core';
import { bodyMapsService } from '#areas/patients/services/bodyMapsService';
import { counted } from '#core/display/counts';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';

interface ShareBodyMapsCheckboxProps {
  patientId: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}

/** Body maps go along only on their own word; without any there is nothing to ask. */
export function ShareBodyMapsCheckbox(props: ShareBodyMapsCheckboxProps) {
  const { patientId, checked, onChange, disabled = false } = props;
  const maps = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => bodyMapsService.list(patientId, { latestOnly: true }, signal),
  });
  const here = getFacilityId();
  const count =
    maps.data?.filter(({ facilityId }) => !here || !facilityId || facilityId === here).length ?? 0;
  if (count === 0) return null;
  return (
    <Checkbox
      label={`Share this patient’s ${counted(count, 'body map')} (injuries, burns, surgical sites)`}
      description="Body maps are not part of any preset. Only when ticked here do they go in the shared history and on the referral letter — the maps from this visit — under the patient’s consent below."
      checked={checked}
      disabled={disabled}
      onChange={event => onChange(event.currentTarget.checked)}
    />
  );
}
