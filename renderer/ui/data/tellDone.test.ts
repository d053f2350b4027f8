import { expect, test } from 'vitest';
import { waitingText } from './tellDone';

test.each([
  [
    'Prescribed for Lucy Kep. The time is that of sending.',
    'Prescribed for Lucy Kep',
    'The time is that of sending.',
  ],
  ['Moved to bed 5. Tell the ward. Ring twice.', 'Moved to bed 5', 'Tell the ward. Ring twice.'],
  ['Handed over to Dr. P. Kila', 'Handed over to Dr. P. Kila', ''],
])('%s', (said, act, more) => {
  expect(waitingText(said)).toBe(
    `${act} on this device only. It is sent once there is a connection.${more && ` ${more}`}`,
  );
});
