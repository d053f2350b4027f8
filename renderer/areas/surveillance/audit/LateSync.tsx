/*
 * Lets somebody pick a range of days and have their figures counted again. The button asks first,
 * then reprocess sends the days and writes the outcome into result, good or bad. A success also
 * calls onDone, with which the audit page reloads its lists. The message disappears by itself
 * after a while.
 */
import { Button, Group, Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { formatDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { reprocessedText } from './auditRules';
import './audit.css';

const SHOWN_MS = 8000;

/**
 * A 404 means here that the range holds no late data, so it gets its own sentence and not the
 * general failure text.
 */
const reasonOf = (error: unknown) =>
  statusOf(error) === 404
    ? 'No late-sync data found for selected range'
    : apiErrorMessage(error, 'Reprocess failed');

/** Counts days anew of which some facilities told late. */
export function LateSync({ onDone }: { onDone: () => void }) {
  const prompt = usePrompt();
  const [days, setDays] = useState({ startDate: '', endDate: '' });
  // Holds good and bad news alike. A text that begins with ✓ is shown in green and any other in
  // red, so the wording of reprocessedText decides the colour.
  const [result, setResult] = useState('');
  // The cleanup stops the old timer when the message changes or the card goes away; otherwise a
  // timer from an earlier message would wipe a newer one too soon.
  useEffect(() => {
    if (!result) return;
    const timer = setTimeout(() => setResult(''), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [result]);
  const reprocess = useAction(
    async () => {
      // Emptied first, so the last outcome does not stand there during the new run, and the same
      // text twice in a row still counts as a change and gets its full time.
      setResult('');
      setResult(reprocessedText(await surveillanceApiClient.reprocessLateSync(days)));
      onDone();
    },
    { done: false, onFailed: error => setResult(reasonOf(error)) },
  );
  const { startDate, endDate } = days;
  // The days are compared as texts, which works as long as they are written year first with padded
  // months and days. An empty text sorts before everything, so both ends need their own check. The
  // same day twice is a valid range.
  const isReady = startDate !== '' && endDate !== '' && startDate <= endDate;
  const ask = async () => {
    const agreed = await prompt.confirm({
      title: 'Reprocess these days?',
      message: `All figures from ${formatDay(startDate)} to ${formatDay(endDate)} are counted again, with what facilities have sent late. Alerts may follow from it.`,
      confirmLabel: 'Reprocess',
    });
    if (agreed) await reprocess.run();
  };
  return (
    <div className="sa-late">
      <PageCard title="Late-synchronised data">
        <Group align="flex-end" gap="sm">
          <DateInput
            label="From"
            w={160}
            value={startDate}
            onChange={event => setDays({ ...days, startDate: event.target.value })}
          />
          <DateInput
            label="To"
            w={160}
            value={endDate}
            error={startDate && endDate && startDate > endDate ? 'Before the first day' : undefined}
            onChange={event => setDays({ ...days, endDate: event.target.value })}
          />
          <Button
            variant="default"
            disabled={!isReady}
            title={isReady ? undefined : 'Choose the first and the last day'}
            loading={reprocess.busy}
            onClick={() => void ask()}
          >
            Reprocess
          </Button>
          {result && (
            <Text role="status" size="sm" fw={500} c={result.startsWith('✓') ? 'green.8' : 'red.7'} pb={8}>
              {result}
            </Text>
          )}
        </Group>
      </PageCard>
    </div>
  );
}
