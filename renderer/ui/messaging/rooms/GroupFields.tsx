import { Textarea, TextInput } from '@mantine/core';
import { PhotoField } from '../../inputs/PhotoField';

export interface GroupDraft {
  name: string;
  description: string;
  picture: File | null;
}

interface GroupFieldsProps {
  draft: GroupDraft;
  /** The picture that the group has already. */
  stored?: string;
  onChange: (changes: Partial<GroupDraft>) => void;
}

/** What a group is called, what it is for, and its picture. */
export const GroupFields = ({ draft, stored, onChange }: GroupFieldsProps) => (
  <>
    <TextInput
      label="Group name"
      required
      mb="md"
      value={draft.name}
      onChange={event => onChange({ name: event.currentTarget.value })}
    />
    <Textarea
      label="Description"
      rows={2}
      mb="md"
      value={draft.description}
      onChange={event => onChange({ description: event.currentTarget.value })}
    />
    <PhotoField
      name={draft.name || 'Group'}
      stored={stored}
      photo={draft.picture}
      onPhoto={picture => onChange({ picture })}
    />
  </>
);
