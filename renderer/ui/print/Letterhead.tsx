import type { ReactNode } from 'react';
import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { getSessionScope } from '#core/session/sessionKeys';
import { getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { useAllMixed } from '../data/useAllThere';
import { useLoaded } from '../data/useLoaded';
import './letterhead.css';

interface LetterheadProps {
  /** What the paper is: "Final Medical Report". */
  title?: ReactNode;
  /** Under the title: a number, a date. */
  detail?: ReactNode;
}

const addressOf = ({ address }: Fields): string =>
  isRecord(address)
    ? [address.street, address.line1, address.city, address.country].map(asText).filter(Boolean).join(', ')
    : asText(address);

/** A laboratory is known to its own server alone. */
async function loadFacility(facilityId: string): Promise<Fields> {
  return getSessionScope() === 'laboratory'
    ? (recordOf(await lisClient.get('/laboratory/info'), 'laboratory') ?? {})
    : (recordOf(await apiClient.get(path`/facilities/${facilityId}`), 'facility') ?? {});
}

/** The room that an address takes: the paper stays where it is when that comes. */
const usualLines = () => (getSessionScope() === 'laboratory' ? 3 : 2);

/** The head of every printed paper that has no form of its own: who it comes from, and what it is. */
export function Letterhead({ title, detail }: LetterheadProps) {
  const facilityId = getFacilityId();
  const loaded = useLoaded({
    choice: [facilityId],
    load: () => loadFacility(facilityId!),
    when: Boolean(facilityId),
    remember: 'letterhead',
  });
  const { data = {} } = loaded;
  // Whoever prints waits for it, but not as long as a server that answers nothing.
  const isAwaited = !useAllMixed(loaded);
  const isUnknown = Boolean(facilityId) && !loaded.data;
  const license = asText(firstOf(data.licenseNumber, data.organizationLicenseNumber));
  const accreditation = [data.accreditationType, data.accreditationNumber].map(asText).filter(Boolean);
  const reached = [data.phone, data.email, data.website].map(asText).filter(Boolean).join(' · ');
  return (
    <header className="letterhead" aria-busy={isAwaited || undefined}>
      <div className="letterhead-facility">
        <strong>{firstOf(getFacilityName(), asText(data.name)) ?? 'Health facility'}</strong>
        <span style={isUnknown ? { minHeight: `${usualLines()}lh` } : undefined}>
          {isUnknown && !isAwaited && <span>Address could not be loaded</span>}
          {addressOf(data) && <span>{addressOf(data)}</span>}
          {reached && <span>{reached}</span>}
          {license && <span>License {license}</span>}
          {accreditation.length > 0 && <span>Accreditation {accreditation.join(', ')}</span>}
        </span>
      </div>
      {title && <h1>{title}</h1>}
      {detail && <p>{detail}</p>}
    </header>
  );
}
