import { Button } from '@mantine/core';
import { dateOnly, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Row, Rows } from '#ui/page/Rows';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { MATCH_TYPES, matchAge, matchName, matchNumber, type PatientMatch } from './lookupRules';

interface PatientMatchesProps {
  label: string;
  matches: readonly PatientMatch[];
  busy: boolean;
  /** What choosing somebody means, where it is not taking them on. */
  takeLabel?: string;
  onTake: (match: PatientMatch) => void;
}

/** People who may be meant, with what tells them apart. */
export function PatientMatches({ label, matches, busy, takeLabel, onTake }: PatientMatchesProps) {
  return (
    <Rows label={label} rows={matches} pageSize={8}>
      {match => {
        const name = matchName(match);
        const number = matchNumber(match);
        const isElsewhere = match._source === 'ehr';
        const place = [match.phoneNumber, match.village].filter(Boolean).join(' · ');
        return (
          <Row
            key={`${match._source} ${match._id || number}`}
            icon={<StoredAvatar name={name} src={match.profilePhoto || undefined} />}
            title={name}
            detail={
              <>
                {[
                  number && `ID: ${number}`,
                  formatDay(dateOnly(match.dateOfBirth), 'short', ''),
                  matchAge(match),
                  match.gender || '—',
                ]
                  .filter(Boolean)
                  .join(' · ')}
                {place && <div>{place}</div>}
              </>
            }
          >
            {match.matchType && <MATCH_TYPES.Badge of={match.matchType} />}
            {isElsewhere && !takeLabel && <Tag color="info">In Velto — add to this lab</Tag>}
            <Button size="xs" variant="light" disabled={busy} onClick={() => onTake(match)}>
              {takeLabel ?? (isElsewhere ? 'Add to lab' : 'Select')}
            </Button>
          </Row>
        );
      }}
    </Rows>
  );
}
