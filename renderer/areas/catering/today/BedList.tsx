import { IconAlertTriangle, IconBan } from '@tabler/icons-react';
import type { WardBed } from './wardBeds';

/** What comes to each bed that gets something else than the usual tray. */
export const BedList = ({ beds }: { beds: readonly WardBed[] }) => (
  <ul className="ml-beds">
    {beds.map(({ key, bed, who, serve, what, why, isNew }) => (
      <li key={key} data-serve={serve} data-new={isNew || undefined}>
        <b>{bed}</b>
        <span>
          {who}
          <small>{why}</small>
        </span>
        <em>
          {serve === 'none' && <IconBan size={14} aria-hidden="true" />}
          {['safe', 'check', 'unchecked'].includes(serve) && (
            <IconAlertTriangle size={14} aria-hidden="true" />
          )}
          {what}
        </em>
      </li>
    ))}
  </ul>
);
