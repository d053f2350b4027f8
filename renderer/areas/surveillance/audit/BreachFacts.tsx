/*
 * Lists the facts of a data breach, both for the wizard's last step and for a breach opened from
 * the list. BreachFacts does the listing and BreachDialog puts it in a dialog, with the declarer
 * and the day of the entry as its subtitle. Parts of the subtitle that are empty are left out
 * together with their comma.
 */
import { Button } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import type { BreachDeclaration } from '../services/breachDeclaration';
import { BREACH_DATA_CATEGORIES, BREACH_SEVERITIES } from './breachRules';

/**
 * A value that is not among the options is shown as it is, so an unknown code still appears.
 */
const labelIn = (options: readonly { value: string; label: string }[], value: string) =>
  options.find(option => option.value === value)?.label ?? value;

/**
 * Leaves out the fields a form does not have before it is sent, so the wizard can show its form
 * with the same list. For the records, 120 with the type 'Lab' reads '120 (Lab)'; without a type
 * the join leaves '120 ' and trim takes the space off.
 */
type Declared = Omit<BreachDeclaration, '_id' | 'reference' | 'declaredBy' | 'createdAt'>;

/** All that is declared of a breach. */
export const BreachFacts = ({ breach }: { breach: Declared }) => (
  <FactList
    facts={[
      ['Type of breach', breach.breachType],
      ['Severity', labelIn(BREACH_SEVERITIES, breach.severity)],
      ['Discovered', formatDay(breach.discoveredAt)],
      ['Facility', breach.facility],
      [
        'Data concerned',
        breach.dataCategories.map(each => labelIn(BREACH_DATA_CATEGORIES, each)).join(', '),
        true,
      ],
      [
        'Records affected',
        [breach.affectedRecords, breach.recordsType && `(${breach.recordsType})`].join(' ').trim(),
      ],
      ['Sensitivity', breach.dataSensitivityLevel],
      ['Whose data, and how far it got', breach.scopeDescription, true],
      ['What happened', breach.incidentDescription, true],
      ['Containment', breach.containmentStatus],
      ['First action taken on', formatDay(breach.actionInitiatedDate)],
      ['Actions taken', breach.actionsTaken, true],
    ]}
  />
);

interface BreachDialogProps {
  breach: BreachDeclaration;
  onClose: () => void;
}

/** A breach as it was declared. */
export const BreachDialog = ({ breach, onClose }: BreachDialogProps) => (
  <Dialog
    title="Data breach"
    sub={[breach.declaredBy && `Declared by ${breach.declaredBy}`, formatDay(breach.createdAt)]
      .filter(Boolean)
      .join(', ')}
    size={760}
    onClose={onClose}
    foot={<Button onClick={onClose}>Close</Button>}
  >
    <BreachFacts breach={breach} />
  </Dialog>
);
