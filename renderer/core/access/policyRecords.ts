import { many, number, type RecordBy, recordReader, text } from '#core/kit/records';

const moduleNamed = recordReader('module', {
  featureKey: text('featureKey'),
  label: text('label', 'featureKey'),
});

/** What a facility would gain and lose by another level or designation. */
export const levelChangePreview = recordReader('preview', {
  gained: many(moduleNamed, 'gained'),
  lost: many(moduleNamed, 'lost'),
  /** Modules that go, but hold live records: `count` records of the kind `label` keep them in sight. */
  keptReadOnly: many(
    recordReader('module', { featureKey: text('featureKey'), count: number('count'), label: text('label') }),
    'keptReadOnly',
  ),
});
export type LevelChangePreview = RecordBy<typeof levelChangePreview>;
