import { useRoutes } from 'react-router';
import { routeTable } from './routeTable.tsx';

export const AppRoutes = () => useRoutes(routeTable);
