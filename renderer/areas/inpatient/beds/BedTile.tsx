import { IconDots, IconUser } from '@tabler/icons-react';
import { type CSSProperties, memo } from 'react';
import { findingsInShort } from '#areas/patients/shared/ConditionTag';
import { warningInWords } from '#core/clinical/patientWarnings';
import { narrowLength } from '#core/display/lengths';
import { unparted } from '#core/display/measures';
import { partable } from '#core/display/names';
import { useDisplayPreferences } from '#core/display/useDisplayPreferences';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { Bed } from '../services/bedManagementService';
import {
  awayLabel,
  bedLabel,
  bedToneOf,
  dangersIn,
  equipmentOf,
  isHeld,
  isOpenTo,
  stayLength,
} from '../shared/bedFacts';
import { bedStatusLabel, bedStreamOf, bedTone, patientCondition } from '../vocabulary';
import { minutesWaiting } from './cleaningRules';

export interface BedTileProps {
  bed: Bed;
  /** Since when the patient lies here, where the bed itself does not say. */
  since?: string;
  highlighted?: boolean;
  /** Beds are being chosen: ticked or not. */
  ticked?: boolean;
  onOpen: (bed: Bed) => void;
  /** Opens the bed's menu below its button; without it there is none. */
  onMenu?: (bed: Bed, button: HTMLElement) => void;
  onAdmit?: (bed: Bed) => void;
}

/** Wherever the bed that somebody looked for is drawn, they see it. */
const showIt = (tile: HTMLElement | null) => tile?.scrollIntoView({ block: 'center' });

const colors = (tone: string) => {
  const color = bedTone.color(tone);
  return {
    '--bed-tint': `var(--mantine-color-${color}-0)`,
    '--bed-line': `var(--mantine-color-${color}-2)`,
    '--bed-strong': `var(--mantine-color-${color}-6)`,
    '--bed-text': `var(--mantine-color-${color}-light-color)`,
  } as CSSProperties;
};
const STYLES = Object.fromEntries(bedTone.codes.map(tone => [tone, colors(tone)]));

function StreamChip({ stream }: { stream: unknown }) {
  const found = bedStreamOf(stream);
  if (!found) return null;
  return (
    <span
      className="bw-stream"
      title={found.label}
      style={{ color: found.color, backgroundImage: `linear-gradient(${found.color}14 0 0)` }}
    >
      {found.short}
    </span>
  );
}

/** What tells two patients of one name apart, or what a free bed has. */
function detailOf(bed: Bed): string {
  if (isHeld(bed)) {
    const person = bed.patient ?? {};
    const age = patientAge(person).replaceAll(' ', '\u00a0');
    return [patientNumber(person), age].filter(Boolean).join(' · ');
  }
  if (bed.status === 'available') return [inWords(bed.bedType), ...equipmentOf(bed)].join(' · ');
  const minutes = bed.departedAt ? minutesWaiting(bed) : undefined;
  return minutes === undefined ? '' : `Departed ${narrowLength(minutes)} ago`;
}

/** What nobody has answered yet of whoever lies there: the first ones, and how many more. */
export function CriticalFinding({ bed, named = 2 }: { bed: Bed; named?: number }) {
  // The tile around it is drawn anew only with its bed.
  useDisplayPreferences();
  const findings = dangersIn(bed);
  if (findings.length === 0) return null;
  return (
    <b className="bw-finding" title={warningInWords(findings.join(', '))}>
      {unparted(findingsInShort(findings, named))}
    </b>
  );
}

/** The state in words, under a patient's name; only what calls for somebody is coloured. */
function StateOf({ bed, tone }: { bed: Bed; tone: string }) {
  if (dangersIn(bed).length > 0)
    return (
      <>
        <CriticalFinding bed={bed} named={1} />
        {/* Whoever comes because of it has to go there. */}
        {awayLabel(bed)}
      </>
    );
  if (tone === 'critical' || tone === 'warning')
    return <Tag color={bedTone.color(tone)}>{bedTone.label(tone)}</Tag>;
  if (tone === 'in_theatre') return awayLabel(bed);
  if (bed.status === 'pending_discharge') return bedStatusLabel(bed.status);
  // Nobody has said how a patient without a condition is.
  return bed.patientCondition ? patientCondition.label(bed.patientCondition) : 'Not assessed';
}

/** One bed: who lies there, or what it waits for. Plain elements, since a ward has many. */
export const BedTile = memo(function BedTile(props: BedTileProps) {
  const { bed, since, highlighted, ticked, onOpen, onMenu, onAdmit } = props;
  const tone = bedToneOf(bed);
  const held = isHeld(bed);
  const number = bed.bedNumber || 'Bed';
  const label = held && bed.status !== 'occupied' ? bed.patientName || 'Unknown Patient' : bedLabel(bed);
  const detail = detailOf(bed);
  return (
    <article
      ref={highlighted ? showIt : undefined}
      className={`bw-tile bw-legend-${tone}`}
      data-bed-id={bed.id}
      data-tone={tone}
      data-held={held || undefined}
      data-found={(held && dangersIn(bed).length > 0) || undefined}
      data-highlighted={highlighted || undefined}
      data-ticked={ticked || undefined}
      style={STYLES[tone]}
    >
      <div className="bw-tile-head">
        {ticked === undefined ? (
          <button type="button" className="bw-number" onClick={() => onOpen(bed)}>
            <span className="bw-hidden">Open bed </span>
            {number}
          </button>
        ) : (
          <label className="bw-number">
            <input type="checkbox" checked={ticked} onChange={() => onOpen(bed)} /> {number}
          </label>
        )}
        <span className="bw-detail">{held && stayLength(bed.admittedAt || since)}</span>
        {onMenu && ticked === undefined && (
          <button
            type="button"
            className="bw-more"
            aria-haspopup="menu"
            aria-label={`Actions for bed ${number}`}
            onClick={event => onMenu(bed, event.currentTarget)}
          >
            <IconDots size={16} aria-hidden />
          </button>
        )}
      </div>
      <strong className="bw-name">{partable(label)}</strong>
      {detail && <span className="bw-detail">{detail}</span>}
      <StreamChip stream={bed.stream} />
      {held && bed.isMother && (
        <span className="bw-child">
          <IconUser size={13} aria-label="Mother of" /> {bed.childName || 'Birth'}
        </span>
      )}
      <SyncPendingBadge item={bed} label={bed.isLeaving ? 'Leaving: not sent yet' : undefined} />
      {held && (
        <span
          className="bw-state"
          data-quiet={tone === 'stable' && bed.status === 'occupied' ? true : undefined}
        >
          <StateOf bed={bed} tone={tone} />
        </span>
      )}
      {onAdmit && ticked === undefined && isOpenTo(bed) && (
        <button type="button" className="bw-admit" onClick={() => onAdmit(bed)}>
          Admit
          <span className="bw-hidden"> to {number}</span>
        </button>
      )}
    </article>
  );
});

/** The same in a line: for wards with many beds. */
export const CompactTile = memo(function CompactTile({ bed, highlighted, ticked, onOpen }: BedTileProps) {
  const tone = bedToneOf(bed);
  const label = bedLabel(bed);
  const short = bed.status === 'occupied' ? bed.patientName?.split(/\s+/)[0] || 'Occ' : label;
  const stream = bedStreamOf(bed.stream);
  return (
    <button
      ref={highlighted ? showIt : undefined}
      type="button"
      className={`bw-compact bw-legend-${tone}`}
      data-bed-id={bed.id}
      data-tone={tone}
      data-highlighted={highlighted || undefined}
      aria-pressed={ticked}
      style={STYLES[tone]}
      title={[bed.bedNumber, label, stream?.label].filter(Boolean).join(' · ')}
      onClick={() => onOpen(bed)}
    >
      <b>{bed.bedNumber}</b>
      {partable(short)}
    </button>
  );
});
