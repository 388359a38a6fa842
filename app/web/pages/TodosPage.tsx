import { TodoList } from '#web/features/profile/todos/TodoList.tsx';
import { ProfileSubpage } from './ProfileSubpage.tsx';

const TodosPage = () => (
  <ProfileSubpage>
    <TodoList />
  </ProfileSubpage>
);

export default TodosPage;
