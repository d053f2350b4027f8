import { Fragment } from 'react';
import './requests.css';

/** The tests of a request in a list: a line ends between two of them, not within "C-reactive protein". */
export const OrderedTests = ({ of }: { of: string }) => (
  <span className="lab-tests">
    {of.split(/(?<=,) /).map((name, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: one test may be ordered twice
      <Fragment key={place}>
        <span>{name}</span>{' '}
      </Fragment>
    ))}
  </span>
);
