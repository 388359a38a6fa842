import { createRoot } from 'react-dom/client';
import { BrowserRouter, Route, Routes } from 'react-router';

/** What a page of React and its router costs before it does anything. */
createRoot(document.body.appendChild(document.createElement('div'))).render(
  <BrowserRouter>
    <Routes>
      <Route path="*" element={<h1>空白页</h1>} />
    </Routes>
  </BrowserRouter>,
);
