/*
 * Shows a dialog in which an officer approves a month's return. On saving, the return is loaded
 * again, and the approval is sent only if its version is still the one on display. Otherwise the
 * newer one takes its place, with the figures that differ, and the officer has to submit again.
 */
import { Alert, Group, Text, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import type { Month } from '#areas/departments/services/workspace/clinics';
import { getUserDisplayName } from '#core/display/names';
import type { Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import {
  betweenVersions,
  monthText,
  type ReturnState,
  returnStateOf,
  typedTable,
} from './monthlyReturnRules';
import { ChangedCells } from './ReturnFigures';
import type { MonthlyReturnProps, ReturnWords } from './returnWords';

interface ApproveReturnProps extends MonthlyReturnProps {
  words: ReturnWords;
  month: Month;
  /** What the officer has read. */
  read: ReturnState;
  onClose: () => void;
  onApproved: (answer: Fields) => void;
}

/** An approval counts for the version that the officer has seen: a newer one is shown first. */
export function ApproveReturn(props: ApproveReturnProps) {
  const { departmentId, user, load, approve, tables, words, month, read, onClose, onApproved } = props;
  // Starts as the very object in `read`; the comparisons by identity below rely on that to tell
  // whether a newer version has been loaded.
  const [seen, setSeen] = useState(read);
  // A state without a report has no tables; otherwise the typed figures follow the computed ones.
  const sectionsOf = (state: ReturnState) =>
    state.report ? [...tables(state.report, state.answer), ...typedTable(props.manual, state)] : [];
  const draft = useDraft({
    first: { name: getUserDisplayName(user), designation: '' },
    // Spaces at the ends don't count: " A " is one character and is refused.
    check: ({ name, designation }) => ({
      ...(name.trim().length < 2 && { name: 'Who approves it?' }),
      ...(designation.trim().length < 2 && { designation: 'As what? Such as Officer in charge' }),
    }),
    save: async ({ name, designation }) => {
      const now = returnStateOf(await load(departmentId, month), month);
      // Say version 3 was read and 4 has come since: the first attempt shows 4 and throws, so
      // `approve` isn't reached. The second finds 4 on both sides and approves it.
      if (now.submitted?.version !== seen.submitted?.version) {
        setSeen(now);
        throw new Error(
          `Version ${now.submitted?.version ?? '—'} was submitted while you were reading version ${seen.submitted?.version}.`,
        );
      }
      // `approve` is optional in the props but asserted here, so open this dialog only where it is
      // given.
      return approve!(departmentId, {
        ...month,
        version: seen.submitted?.version,
        approverName: name.trim(),
        approverDesignation: designation.trim(),
      });
    },
    done: false,
    onDone: answer => onApproved(answer),
  });
  const { submitted } = seen;
  // Compares with what was first read, not with the version shown last: after 3, 4 and 5 the
  // changes run from 3 to 5.
  const news =
    seen === read
      ? []
      : betweenVersions(
          { tables: sectionsOf(read), changed: read.changed },
          { tables: sectionsOf(seen), changed: seen.changed },
        );
  return (
    <FormDialog
      title={`Approve the return of ${monthText(month)}`}
      size={560}
      draft={draft}
      submit={`Approve version ${submitted?.version ?? '—'}`}
      onClose={onClose}
    >
      {seen !== read && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          {news.length > 0 ? (
            <ChangedCells of={news} tables={sectionsOf(seen)} />
          ) : (
            'All figures are the same as in the version that you have read.'
          )}
        </Alert>
      )}
      {submitted && (
        <Text size="sm" mb="md">
          <b>Version {submitted.version}</b> · {submitted.officer}
          {submitted.designation && ` (${submitted.designation})`}, {formatDateTime(submitted.submittedAt)}.{' '}
          {words.approving}
        </Text>
      )}
      <Group grow align="start" mb="md">
        <TextInput label="Your name" {...draft.field('name')} />
        <TextInput
          label="Your designation"
          placeholder="e.g. Officer in charge"
          {...draft.field('designation')}
        />
      </Group>
    </FormDialog>
  );
}
