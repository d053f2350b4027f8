import { Input, Select } from '@mantine/core';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { namesWith, priorityHint } from './choices';
import { useWorkshop } from './workshop';

interface PriorityAndTradeProps {
  draft: {
    values: { priority: string };
    change: (changes: { priority: string }) => void;
    field: (name: 'trade') => object;
  };
  /** The trade that is on record: it stays to be chosen, though the workshop has dropped it since. */
  known?: string;
}

/** How urgent something is, and for which trade. */
export function PriorityAndTrade({ draft, known }: PriorityAndTradeProps) {
  const { settings } = useWorkshop();
  const { priority } = draft.values;
  return (
    <>
      <Input.Wrapper
        label="Priority"
        description={priorityHint(settings, priority)}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        labelElement="div"
      >
        <ChoiceChips
          label="Priority"
          size="sm"
          options={MAINTENANCE_PRIORITY_LABELS.options}
          value={priority}
          onChange={next => draft.change({ priority: next })}
        />
      </Input.Wrapper>
      <Select
        label="Trade"
        placeholder="Not set"
        clearable
        data={namesWith(settings.trades, known)}
        {...draft.field('trade')}
      />
    </>
  );
}
