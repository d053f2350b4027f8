/*
 * Saves the aggregates that fit the filters as one FHIR Bundle in a JSON file, and shows above the
 * table how many of them the file will hold. The filters are shared: useAggregates lists by them,
 * and the export builds its query from the same object. The limit belongs to the export alone and
 * does not touch the list. An export runs through useAction, which leads either to a success
 * message with the count or to an error message.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { download } from '#ui/files/saveFile';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { Toolbar } from '#ui/page/Toolbar';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { tileValue } from '../shared/counts';
import { AggregateFields } from './AggregateFields';
import { AggregateTable } from './AggregateTable';
import { buildFhirExportQuery, exportedText, fhirText } from './aggregateRules';
import { useAggregates } from './useAggregates';

/** The aggregates as a file that other health systems read. */
export function FhirExportPage() {
  const { filters, change, list } = useAggregates();
  // The field can be emptied while somebody types, hence the empty string beside the number.
  const [limit, setLimit] = useState<number | ''>(500);
  const [message, setMessage] = useState<{ text: string; kind: 'success' | 'error' }>();
  const total = list.loaded.data?.total;
  // An empty field, or 0, falls back to 500. Both the request and the "In the file" tile use this
  // value and not limit itself, so that they agree while the field is empty.
  const most = limit || 500;
  const exportFhirBundle = useAction(
    async () => {
      // Takes the message of the last export away first, so that it does not stand there as the
      // result of this one.
      setMessage(undefined);
      // fhirText throws if the answer is no Bundle. It has to run before download, so that such an
      // answer ends in the error message and leaves no file behind.
      const bundle = fhirText(await surveillanceApiClient.getFhirExport(buildFhirExportQuery(filters, most)));
      download(
        new Blob([bundle.text], { type: 'application/fhir+json' }),
        `fhir-bundle-${isoDateFromToday()}.json`,
      );
      return bundle.total;
    },
    {
      done: false,
      onDone: count => {
        // With 1,200 that fit and 500 exported, left is 700 and the message asks for a higher
        // limit. As long as the total is not known it counts as 0, left does not rise above zero,
        // and the hint stays away.
        const left = (total ?? 0) - count;
        const more =
          left > 0 ? `. ${left.toLocaleString()} more fit the filters: raise the limit for them.` : '';
        setMessage({ text: exportedText(count) + more, kind: 'success' });
      },
      onFailed: error => setMessage({ text: apiErrorMessage(error, 'Export failed'), kind: 'error' }),
    },
  );
  return (
    <>
      <PageHeader title="FHIR Export" detail="Aggregates as MeasureReport resources in one FHIR R4 Bundle">
        <NumberField
          aria-label="Limit"
          title="How many aggregates the file holds at most"
          unit="at most"
          w={130}
          min={1}
          max={10_000}
          decimals={0}
          value={limit}
          onChange={setLimit}
        />
        <SaveFileButton of={exportFhirBundle} variant="filled">
          Export
        </SaveFileButton>
      </PageHeader>
      {message && (
        <Text
          role={message.kind === 'error' ? 'alert' : 'status'}
          fw={500}
          mb="md"
          c={message.kind === 'error' ? 'red.7' : 'green.8'}
        >
          {message.text}
        </Text>
      )}
      <StatTiles
        flat
        tiles={[
          { label: 'Aggregates', value: tileValue(list.loaded, total), detail: 'that fit the filters' },
          {
            label: 'In the file',
            value: tileValue(list.loaded, total === undefined ? undefined : Math.min(total, most)),
            detail: 'one MeasureReport each',
          },
        ]}
      />
      <PageCard flush>
        <Toolbar>
          <AggregateFields filters={filters} change={change} />
        </Toolbar>
        <AggregateTable of={list} />
      </PageCard>
    </>
  );
}
