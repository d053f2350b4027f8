/*
 * Uploads chosen files one by one and reports the growing list to the parent, which owns it. A
 * file enters the list at once with an empty key, which shows a loader, and takes on the server's
 * fields when its upload ends. A failed upload is taken out again and its reason shown. Uploads,
 * removals and typed amounts all go through one function that works on the newest list, so none of
 * them undoes another.
 */
import { Button, CloseButton, FileButton, Input, Loader } from '@mantine/core';
import { IconPaperclip } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { createUuid } from '#core/offline/uuid';
import { NumberField } from '#ui/inputs/NumberField';
import { maintenanceService } from '../services/maintenanceService';
import type { Attached } from './attached';
import './files.css';

interface FileUploaderProps {
  label: string;
  files: readonly Attached[];
  onChange: (files: Attached[]) => void;
  /** What they are: "photo", "quote". */
  kind?: string;
  button?: string;
  /** Each has an amount, as invoices and quotes do. */
  amounts?: boolean;
  currency?: string;
  accept?: string;
  /** Said while there is none. */
  empty?: string;
  /** What is wrong with them, such as one that is still on its way. */
  error?: string;
  /** Said where there is no connection. */
  offline?: string;
}

/** Files that go to the server at once, and with the form once they are there. */
export function FileUploader(props: FileUploaderProps) {
  // The error given by the parent is about the list as a whole; failures of single uploads are
  // kept here in failed.
  const { label, files, onChange, kind = null, button = 'Add photos or PDFs', amounts, error } = props;
  const { accept = 'image/*,application/pdf', currency = 'K', empty } = props;
  const { offline = 'Files need a connection. Add them when you are back online.' } = props;
  const [failed, setFailed] = useState('');
  // Several arrive one after the other, and some are removed meanwhile: each change builds on the newest list.
  const latest = useRef(files);
  // Brings the ref back in line when the parent changes the list itself, for example by clearing
  // it.
  useEffect(() => {
    latest.current = files;
  }, [files]);
  // Takes a function and not a finished list, because an upload may end many renders after it
  // began, when the files it saw then are out of date.
  const change = (next: (now: readonly Attached[]) => Attached[]) => {
    // The ref is set before the parent renders again, so two changes in a row add up. With files
    // in its place, the second would start from the old list and drop the first.
    latest.current = next(latest.current);
    onChange([...latest.current]);
  };
  const add = async (chosen: File[]) => {
    setFailed('');
    // The id is made here because the file has no key yet. It is what finds the row again later,
    // also where two files have the same name.
    const begun = chosen.map(file => ({ id: createUuid(), file }));
    change(now => [
      ...now,
      ...begun.map(({ id, file }) => ({ id, key: '', name: file.name, kind, amount: '' as const })),
    ]);
    // One at a time; a failure is caught inside the loop, so the files after it are still
    // uploaded.
    for (const { id, file } of begun) {
      try {
        const stored = await maintenanceService.uploadFile(file);
        // If the row was removed during the upload, no id matches and the file does not come back
        // into the list.
        change(now => now.map(each => (each.id === id ? { ...each, ...stored } : each)));
      } catch (problem) {
        // Stays until files are next added, and a later failure in the same batch replaces it.
        setFailed(isOfflineError(problem) ? offline : `${file.name}: ${apiErrorMessage(problem)}`);
        change(now => now.filter(each => each.id !== id));
      }
    }
  };
  // A failed upload is shown before the parent's error, but only the parent's error sets
  // data-problem.
  return (
    <Input.Wrapper label={label} labelElement="div" error={failed || error} data-problem={error || undefined}>
      {files.length > 0 ? (
        <ul className="mt-files">
          {files.map(file => (
            <li key={file.id}>
              {!file.key && <Loader size={14} />}
              <span>{file.name}</span>
              {amounts && (
                <NumberField
                  aria-label={`Amount for ${file.name}`}
                  placeholder="Amount"
                  unit={currency}
                  min={0}
                  decimals={2}
                  w={130}
                  value={file.amount}
                  onChange={amount =>
                    change(now => now.map(each => (each.id === file.id ? { ...each, amount } : each)))
                  }
                />
              )}
              <CloseButton
                aria-label={`Remove ${file.name}`}
                onClick={() => change(now => now.filter(each => each.id !== file.id))}
              />
            </li>
          ))}
        </ul>
      ) : (
        empty && <p className="mt-quiet">{empty}</p>
      )}
      <div>
        <FileButton multiple accept={accept} onChange={chosen => chosen.length > 0 && void add(chosen)}>
          {open => (
            <Button {...open} mt={4} size="xs" variant="default" leftSection={<IconPaperclip size={14} />}>
              {button}
            </Button>
          )}
        </FileButton>
      </div>
    </Input.Wrapper>
  );
}
