import { Radio, type RadioGroupProps } from '@mantine/core';
import { PAYMENT_METHODS } from '../vocabulary';
import './payment-methods.css';

/** All ways to pay side by side, so that one press chooses. */
export const PaymentMethods = (props: Omit<RadioGroupProps, 'children'>) => (
  <Radio.Group aria-label="Payment method" {...props}>
    <div className="pay-methods">
      {PAYMENT_METHODS.options.map(({ value, label }) => (
        <Radio.Card key={value} value={value} className="pay-method">
          {label}
        </Radio.Card>
      ))}
    </div>
  </Radio.Group>
);
