import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { BusinessAction } from './BusinessAction.tsx';

test.each([
  ['tasks', '/tasks/a%2Fb%23c/lifecycle'],
  ['capabilities', '/capabilities/a%2Fb%23c'],
  ['agents', '/agents/services/a%2Fb%23c'],
])('the business page of %s takes the key as one part', (kind, path) => {
  render(<BusinessAction kind={kind} item={{ key: 'a/b#c' }} />, { wrapper: MemoryRouter });
  expect(screen.getByRole('link').getAttribute('href')).toBe(path);
});
