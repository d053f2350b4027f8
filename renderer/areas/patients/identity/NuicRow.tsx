import { Anchor, Code, Text } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { nuicService } from '../services/nuicService';
import { NuicModal } from './NuicModal';

interface NuicRowProps {
  patientId: string;
  rowClassName?: string;
  labelClassName?: string;
  valueClassName?: string;
  /** Of a card of its own, where nothing else stands around the row. */
  cardTitle?: string;
}

/** Then its row is there from the start, and pushes nothing down. */
let isUsedHere = false;

/** The client's code in the profile; nothing where the facility does not use it or cannot be asked. */
export function NuicRow(props: NuicRowProps) {
  const { patientId } = props;
  const { rowClassName = 'pfp-sb-row', labelClassName = 'pfp-sb-label' } = props;
  const [isOpen, setIsOpen] = useState(false);
  const loaded = useLoaded({
    choice: [patientId],
    load: async signal => {
      const found = await nuicService.getState(patientId, signal);
      isUsedHere = found?.available ?? false;
      return found;
    },
    when: patientId !== '',
    changes: ['patients'],
  });
  const state = loaded.data;
  if (loaded.error || !(state?.available ?? isUsedHere)) return null;
  const code = state?.issued?.nuic;
  const saved = () => {
    setIsOpen(false);
    loaded.reload();
  };
  const row = (
    <div className={rowClassName}>
      <span className={labelClassName}>NUIC</span>
      <span className={props.valueClassName ?? 'pfp-sb-value'}>
        {!state ? (
          '…'
        ) : code ? (
          <Code>{code}</Code>
        ) : (
          <Text span size="sm" c="dimmed">
            Not issued
          </Text>
        )}{' '}
        {state && (
          <Anchor component="button" type="button" size="sm" onClick={() => setIsOpen(true)}>
            {code ? 'Correct' : 'Issue'}
          </Anchor>
        )}
      </span>
      {isOpen && state && (
        <NuicModal patientId={patientId} state={state} onClose={() => setIsOpen(false)} onSaved={saved} />
      )}
    </div>
  );
  return props.cardTitle ? <PageCard title={props.cardTitle}>{row}</PageCard> : row;
}
