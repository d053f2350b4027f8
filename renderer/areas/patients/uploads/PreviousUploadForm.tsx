import { Button, FileInput, Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { previousUploadsService } from '../services/previousUploadsService';
import { PREVIOUS_UPLOAD_CATEGORIES } from '../shared/previousUploadCategories';
import { ACCEPTED_FILES, validateUploadFile } from './uploadRules';
import { useUploadAction } from './useUploadAction';

interface CategorySelectProps {
  id?: string;
  value: string;
  onChange: (category: string) => void;
  disabled?: boolean;
}

export const CategorySelect = ({ id, value, onChange, disabled }: CategorySelectProps) => (
  <Select
    id={id}
    label="Category"
    placeholder="Choose a category…"
    data={PREVIOUS_UPLOAD_CATEGORIES}
    value={value || null}
    onChange={category => onChange(category ?? '')}
    disabled={disabled}
  />
);

interface PreviousUploadFormProps {
  patientId: string;
  onDone: () => void;
}

/** Adds a document that somebody brought along. */
export function PreviousUploadForm({ patientId, onDone }: PreviousUploadFormProps) {
  const [file, setFile] = useState<File | null>(null);
  const [category, setCategory] = useState('');
  const [caption, setCaption] = useState('');
  const problem = validateUploadFile(file);
  const upload = useUploadAction(
    async () => file && previousUploadsService.upload(patientId, file, { category, caption }),
    { failed: 'Upload failed. Please try again.', onDone },
  );
  const isReady = !problem && category !== '';
  return (
    <form
      className="pu-form"
      aria-label="Upload file"
      onSubmit={event => {
        event.preventDefault();
        if (isReady) void upload.run();
      }}
    >
      <ActionError of={upload} />
      <FileInput
        label="File (PDF, JPG or PNG, max 10 MB)"
        placeholder="Choose a file"
        accept={ACCEPTED_FILES}
        clearable
        clearButtonProps={{ 'aria-label': 'Remove the chosen file' }}
        value={file}
        onChange={setFile}
        error={file && problem}
        disabled={upload.busy}
      />
      <CategorySelect value={category} onChange={setCategory} disabled={upload.busy} />
      <TextInput
        label="Note (optional)"
        placeholder="For example: chest X-ray, Hilltop clinic, 2024"
        maxLength={1000}
        value={caption}
        onChange={event => setCaption(event.currentTarget.value)}
        disabled={upload.busy}
      />
      <Button type="submit" disabled={!isReady || upload.busy}>
        {upload.busy ? 'Uploading…' : 'Upload'}
      </Button>
    </form>
  );
}
