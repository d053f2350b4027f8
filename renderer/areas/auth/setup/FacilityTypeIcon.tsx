import { ShellIcon } from '#ui/shell/icon';
import { ORGANIZATION_TYPES } from './organizationTypes';

/** The icon of a clinic or pharmacy; everything else looks like a hospital. */
export function FacilityTypeIcon({ label }: { label: string }) {
  const type = ['Clinic', 'Pharmacy'].includes(label)
    ? ORGANIZATION_TYPES.find(each => each.label === label)
    : undefined;
  return <ShellIcon file={(type ?? ORGANIZATION_TYPES[0]!).icon} size={22} />;
}
