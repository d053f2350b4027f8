/*
 * Draws the small marks that tell an event's source, its dedup status, how sure its mapping is and
 * how its code led to a programme. The judgements come from feedRules; what is settled here is the
 * colour, the fallback and what is left out when a value is missing. MappingChain places
 * ConfidenceBadge in its second line.
 */
import { firstOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { nameOfCode } from '../../audit/events/eventLogRules';
import type { SurveillanceEvent } from '../../services/surveillanceEvent';
import type { SurveillanceNames } from '../../shared/useSurveillanceNames';
import {
  chainStart,
  confidenceOf,
  type DedupStatus,
  dedupStatus,
  EVENT_SOURCES,
  isDerived,
} from './feedRules';
import '../classification.css';

const GREY = { background: '#E2E8F0', text: '#334155' };

/** The system that an event came from. */
export function EventSourceBadge({ src }: { src: string }) {
  // The order of the spread matters: an entry's values replace the grey ones. For an unknown
  // source the lookup gives undefined, which spreads to nothing, so the badge stays grey and shows
  // src itself.
  const {
    label = src,
    background,
    text,
  } = { ...GREY, ...EVENT_SOURCES[src] } as {
    label?: string;
    background: string;
    text: string;
  };
  return (
    <span className="scl-source" style={{ background, color: text }}>
      {label}
    </span>
  );
}

const GRADES = { high: 'good', medium: 'warning', low: 'critical' };

/** How sure a mapping is; nothing where nobody knows. */
export function ConfidenceBadge({ value }: { value: unknown }) {
  const confidence = confidenceOf(value);
  return confidence ? <Tag color={GRADES[confidence.grade]}>{confidence.text}</Tag> : null;
}

/**
 * Typed by DedupStatus, so a status added in feedRules does not compile until it has a colour
 * here.
 */
const KINDS: Record<DedupStatus, string> = {
  Duplicate: 'warning',
  Derived: 'grape',
  Processed: 'good',
  New: 'info',
};

export function DedupStatusBadge({ evt }: { evt: SurveillanceEvent }) {
  const status = dedupStatus(evt);
  return (
    <Tag dot color={KINDS[status]}>
      {status}
    </Tag>
  );
}

/** How a reported code led to a programme and its indicator. */
export function MappingChain({ evt, names }: { evt: SurveillanceEvent; names: SurveillanceNames }) {
  // At most one of the two is set. With neither, as for a capture mode of 'batch' without a code,
  // the arrow is left out as well.
  const { code, word } = chainStart(evt);
  const { syndrome, confidence, mappingConfidence } = evt.payload;
  return (
    <span className="scl-chain">
      <span>
        {code && <code>{code}</code>}
        {word && <i>{word}</i>}
        {(code || word) && ' → '}
        <b>{nameOfCode(evt.programCode, names) || '—'}</b>
      </span>
      <small>
        {nameOfCode(evt.indicatorCode, { codes: names.indicators }) || '—'}
        {typeof syndrome === 'string' && syndrome && ` · ${syndrome}`} {isDerived(evt) && <Tag>derived</Tag>}{' '}
        <ConfidenceBadge value={firstOf(confidence, mappingConfidence)} />
      </small>
    </span>
  );
}
