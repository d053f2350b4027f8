import { AvatarImage } from '#ui/documents/viewer/AvatarImage';
import { PersonAvatar } from '#ui/people/PersonAvatar';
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
  if (!photo || photo === PLACEHOLDER_AVATAR) return <PersonAvatar name={name} size={size} />;
  return (
    <span className="ui-avatar" style={{ width: size, height: size }}>
      <AvatarImage src={photo} alt="" />
    </span>
  );
}
