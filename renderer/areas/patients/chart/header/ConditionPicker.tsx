import { Button, Menu } from '@mantine/core';
import { IconCheck, IconChevronDown } from '@tabler/icons-react';
import { useState } from 'react';
import { warningInWords } from '#core/clinical/patientWarnings';
import { readingWhen } from '#core/clinical/vitalLimits';
import { serverNow } from '#core/http/serverTime';
import { apiErrorMessage } from '#core/kit/errors';
import { inCapitals } from '#core/kit/words';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { patientService } from '../../services/patientService';
import { patientCondition } from '../../shared/ConditionTag';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { ALARMING, conditionName, type Finding } from './conditionName';

export interface ConditionChange {
  patientId: string;
  value: string;
}

interface ConditionPickerProps {
  patientId: string;
  /** The word that the record holds. */
  condition: unknown;
  /** When somebody said so. */
  at?: string;
  /** What was found and is dangerous. */
  findings?: readonly Finding[];
  readOnly?: boolean;
  /** Called after a change to a word that others must hear of. */
  onEscalate?: (change: ConditionChange) => void;
}

const ERROR_MS = 5_000;

/** How the patient is, in a word that lists and alarms go by. */
export function ConditionPicker(props: ConditionPickerProps) {
  const { patientId, readOnly } = props;
  const [chosen, setChosen] = useState<{ word: string; at: string }>();
  // What a colleague has said since counts.
  const isNewest = chosen && !(props.at && props.at > chosen.at);
  const { word: current, at } = isNewest ? chosen : { word: keyOf(props.condition), at: props.at };
  const { findings = [] } = props;
  const dangers = [...new Set(findings.map(({ text }) => text))].join(', ');
  const label = patientCondition.has(current) ? patientCondition.label(current) : inCapitals(current);
  const change = useAction(async (value: string) => {
    const before = chosen;
    const isOther = value !== current;
    setChosen({ word: value, at: serverNow().toISOString() });
    try {
      await patientService.updateCondition(patientId, value);
    } catch (error) {
      setChosen(before);
      Toast.error(apiErrorMessage(error, 'Failed to update condition.'), ERROR_MS);
      return;
    }
    if (isOther && ALARMING.includes(value)) props.onEscalate?.({ patientId, value });
  });
  // A calm word has no colour: it must not reassure anybody beside what is dangerous.
  const isWorse = ALARMING.includes(current);
  const name = conditionName(current, at, findings);
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <Button
          variant={isWorse ? 'light' : 'default'}
          color={isWorse ? patientCondition.color(current) : undefined}
          title={dangers ? `Dangerous now: ${warningInWords(dangers)}` : undefined}
          rightSection={!readOnly && <IconChevronDown size={14} />}
          loading={change.busy}
          disabled={readOnly || !patientId}
        >
          {label ? `${name}: ${[label, at && readingWhen(at)].filter(Boolean).join(', ')}` : 'Set condition'}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Label>Condition</Menu.Label>
        {patientCondition.options.map(option => (
          <Menu.Item
            key={option.value}
            leftSection={<IconCheck size={14} opacity={option.value === current ? 1 : 0} />}
            // The same word again is a judgement of now: "still stable".
            onClick={() => void change.run(option.value)}
          >
            {option.label}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
}
