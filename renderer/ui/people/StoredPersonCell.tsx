import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PersonCell, type PersonCellProps } from './PersonCell';

/** `PersonCell` for lists whose server sends the stored picture: a key, an address, or the picture itself. */
export const StoredPersonCell = ({ picture, ...person }: PersonCellProps) => (
  <PersonCell {...person} picture={useStoredPicture(picture).address} />
);
