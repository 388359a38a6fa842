/*
 * Checks that emptying the identity form on submit raises no fault, using a small parent that
 * holds the typed entries and the verifying flag.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { IdentityForm, nothingTyped } from './IdentityForm.tsx';

/** Empties the fields when they are sent, as the page does. */
function Form() {
  const [typed, setTyped] = useState(nothingTyped);
  const [isVerifying, setVerifying] = useState(false);
  const submit = () => {
    setVerifying(true);
    setTyped(nothingTyped);
  };
  return (
    <IdentityForm typed={typed} isVerifying={isVerifying} isClosed={false} onType={setTyped} onSubmit={submit}>
      {null}
    </IdentityForm>
  );
}

test('a number that has been sent is not called wrong for being gone', () => {
  render(<Form />);
  const idCard = screen.getByLabelText('身份证号');
  // Seventeen characters are one too few. Leaving the field marks it as finished, so the fault
  // appears.
  fireEvent.change(idCard, { target: { value: '11010519491231002' } });
  fireEvent.blur(idCard);
  screen.getByRole('alert');
  fireEvent.change(idCard, { target: { value: '11010519491231002X' } });
  fireEvent.change(screen.getByLabelText('真实姓名'), { target: { value: '新人' } });
  fireEvent.click(screen.getByRole('button', { name: '提交认证' }));
  screen.getByRole('button', { name: '正在核验…' });
  // The browser takes the focus from a field that is locked.
  fireEvent.blur(idCard);
  // Had this blur counted as leaving, the emptied number would be marked finished and invalid, and
  // the alert would be back.
  expect(screen.queryByRole('alert')).toBeNull();
});
