import { act, fireEvent, render, screen } from '@testing-library/react';
import { lazy, Suspense } from 'react';
import { BrowserRouter, Link, Route, Routes } from 'react-router';
import { expect, test } from 'vitest';
import { useReplaceAddress } from './useReplaceAddress.ts';

function Talk() {
  const changeAddress = useReplaceAddress();
  return (
    <>
      <Link to="/form">form</Link>
      <button type="button" onClick={() => changeAddress('/talk')}>
        done
      </button>
    </>
  );
}

test('a page that has done what its address asked for calls nobody back who is on the way to another', async () => {
  history.replaceState(null, '', '/talk?resume=1');
  let finish: (module: { default: () => string }) => void = () => undefined;
  const loading = new Promise<{ default: () => string }>((resolve) => {
    finish = resolve;
  });
  const Form = lazy(() => loading);
  render(
    <BrowserRouter>
      <Suspense>
        <Routes>
          <Route path="/talk" element={<Talk />} />
          <Route path="/form" element={<Form />} />
        </Routes>
      </Suspense>
    </BrowserRouter>,
  );
  const done = screen.getByRole('button', { name: 'done' });
  fireEvent.click(done);
  expect(location.search).toBe('');

  fireEvent.click(screen.getByRole('link', { name: 'form' }));
  fireEvent.click(done);
  expect(location.pathname).toBe('/form');
  await act(async () => finish({ default: () => 'the form' }));
  expect(screen.getByText('the form')).toBeTruthy();
});
