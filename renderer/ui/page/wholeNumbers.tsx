import type { ReactNode } from 'react';
import './page.css';

/** A patient's, a prescription's, a bed's. */
const NUMBER = /([\p{L}\d]{1,10}(?:-[\p{L}\d]{1,10}){0,2}-\d{1,10})/u;

/** Where a line ends, a number such as "VEL-100226" goes to the next one: half of it reads as another. */
export const wholeNumbers = (text: ReactNode): ReactNode =>
  typeof text === 'string'
    ? text.split(NUMBER).map((part, at) =>
        at % 2 === 1 ? (
          <span key={`${part} ${String(at)}`} className="ui-whole-number">
            {part}
          </span>
        ) : (
          part
        ),
      )
    : text;
