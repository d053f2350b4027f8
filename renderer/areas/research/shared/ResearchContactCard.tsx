import { Group, Radio, Select, TextInput } from '@mantine/core';
import { CONTACT_CHANNELS } from '../vocabulary';

export interface ContactAnswer {
  status: 'yes' | 'no' | 'not_asked';
  channel: string;
  language: string;
}

const NOTHING: ContactAnswer = { status: 'not_asked', channel: '', language: '' };
const ANSWERS = [
  { value: 'yes', label: 'Yes' },
  { value: 'no', label: 'No' },
  { value: 'not_asked', label: 'Not asked today' },
] as const;

interface ResearchContactCardProps {
  value?: ContactAnswer;
  onChange: (value: ContactAnswer) => void;
}

/** May the hospital speak to this patient about studies? Nothing is chosen for them. */
export function ResearchContactCard({ value = NOTHING, onChange }: ResearchContactCardProps) {
  const set = (changes: Partial<ContactAnswer>) => onChange({ ...value, ...changes });
  return (
    <div>
      <Radio.Group
        label="Research contact"
        description="May the hospital contact this patient about research studies they might be eligible for? They can change their answer at any time."
        value={value.status}
        onChange={status => set({ status: status as ContactAnswer['status'] })}
      >
        <Group mt="xs">
          {ANSWERS.map(answer => (
            <Radio key={answer.value} {...answer} />
          ))}
        </Group>
      </Radio.Group>
      {value.status === 'yes' && (
        <Group mt="sm" align="end">
          <Select
            label="Preferred channel"
            placeholder="Choose"
            data={CONTACT_CHANNELS.options}
            clearable
            value={value.channel || null}
            onChange={channel => set({ channel: channel ?? '' })}
          />
          <TextInput
            label="Language"
            placeholder="e.g. Bahasa Indonesia"
            maxLength={60}
            value={value.language}
            onChange={event => set({ language: event.currentTarget.value })}
          />
        </Group>
      )}
    </div>
  );
}
