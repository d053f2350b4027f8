import { StoredAvatar } from '#ui/people/StoredAvatar';
import { PLACEHOLDER_AVATAR } from './lastAddedPatient';

interface PatientPictureProps {
  name: string;
  /** As the record holds it: a stored key, an address, or the picture itself. */
  photo?: string | null;
  /** In pixels. */
  size?: number;
}

/** A patient's face, or their initials where there is no photo. */
export function PatientPicture({ name, photo, size = 32 }: PatientPictureProps) {
  return <StoredAvatar name={name} src={photo === PLACEHOLDER_AVATAR ? null : photo} size={size} />;
}
