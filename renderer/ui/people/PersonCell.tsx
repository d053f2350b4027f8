import type { ReactNode } from 'react';
import { partable } from '#core/display/names';
import { CutText } from '../page/CutText';
import { PersonAvatar } from './PersonAvatar';
import './people.css';

export interface PersonCellProps {
  name: string;
  /** Under the name: an identifier, a role. */
  detail?: ReactNode;
  /** The detail holds what nobody may miss: it wraps like the name. */
  isDetailWhole?: boolean;
  picture?: string;
  /** After the name: a badge that must be seen with it. */
  mark?: ReactNode;
  /** Badges too long for that: they stand beside both lines, or below them, and never between name and number. */
  warnings?: ReactNode;
}

/** A person in a list: avatar, name, one quiet line below. The name wraps and is never cut. */
export function PersonCell({ name, detail, isDetailWhole, picture, mark, warnings }: PersonCellProps) {
  const shown = name.trim() || 'Unknown';
  return (
    <span className="ui-person">
      <PersonAvatar name={shown} picture={picture} />
      <span className="ui-person-text">
        <span>
          <span className="ui-person-name">
            <span>{partable(shown)}</span>
            {mark}
          </span>
          {detail &&
            (isDetailWhole ? (
              <span className="ui-person-detail" data-whole>
                {detail}
              </span>
            ) : (
              <CutText className="ui-person-detail">{detail}</CutText>
            ))}
        </span>
        {warnings}
      </span>
    </span>
  );
}
