/*
 * Lists the facts of one mapping in a dialog for reading. The values are prepared as pairs of
 * label and content first, and one loop then draws them all. Codes of programme and indicator are
 * turned into names with the lists passed in. Nothing is changed here: editing is handed to the
 * caller together with the mapping.
 */
import { Button } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { nameOfCode } from '../audit/events/eventLogRules';
import { maySurveillance } from '../services/surveillanceRights';
import type { SyndromeMapping } from '../services/syndromeMapping';
import type { SurveillanceNames } from '../shared/useSurveillanceNames';
import { categoryColor, confidenceTone } from './mappingRules';
import './classification.css';

interface SyndromeMappingViewProps {
  mapping: SyndromeMapping | undefined;
  names: SurveillanceNames;
  onClose: () => void;
  onEdit: (mapping: SyndromeMapping) => void;
}

/** One mapping with its rule. */
export function SyndromeMappingView({ mapping, names, onClose, onEdit }: SyndromeMappingViewProps) {
  // Without a mapping the dialog is closed.
  if (!mapping) return null;
  const { code, description, syndromeTag, status, caseDefinition, confidence, programCode } = mapping;
  // The label of a pair is also its key in the list, so labels must differ. A status other than
  // active, such as unmapped, reads Review. Empty names are dropped before the join: one name
  // stands without a dot, and none gives a dash.
  const facts: [string, React.ReactNode][] = [
    ['ICD Code', <code key="code">{code}</code>],
    ['Description', description || '—'],
    [
      'Syndrome Tag',
      <Tag key="tag" dot color={categoryColor(syndromeTag)}>
        {syndromeTag || 'Unmapped'}
      </Tag>,
    ],
    [
      'Status',
      <Tag key="status" dot color={status === 'active' ? 'good' : 'warning'}>
        {status === 'active' ? 'Active' : 'Review'}
      </Tag>,
    ],
    [
      'Programme',
      [nameOfCode(programCode, names), nameOfCode(mapping.indicatorCode, { codes: names.indicators })]
        .filter(Boolean)
        .join(' · ') || '—',
    ],
    ['Case Definition Rule', caseDefinition || '—'],
    [
      'Confidence',
      <span key="confidence" className="scl-confidence" data-tone={confidenceTone(confidence)}>
        <span>
          <i style={{ width: `${confidence}%` }} />
        </span>
        {confidence}%
      </span>,
    ],
  ];
  // Edit appears only for those with the right to define; the others can still read and close.
  return (
    <Dialog
      title="View Mapping"
      size={560}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          {maySurveillance('define') && <Button onClick={() => onEdit(mapping)}>Edit</Button>}
        </>
      }
    >
      <dl className="scl-facts">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}
