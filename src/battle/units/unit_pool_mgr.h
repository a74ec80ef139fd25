#pragma once
#include "battle/units/logic_unit.h"
#include "platform/fifo.h"

/// Units that wait for their next life, by the number of their model.
class UnitPoolMgr : public SingletonBase<UnitPoolMgr> {
   public:
    void PreLoad(int32_t key, int32_t count);
    /// An active unit of this kind of model, null without the model or when its units are of another kind.
    template <class T>
    T* Spawn(int32_t key) {
        LogicUnit* const unit = spawnUnit(key);
        T* const fits = dynamic_cast<T*>(unit);
        if (unit && !fits) rejectWrongType(key, *unit);
        return fits;
    }
    void Despawn(int32_t key, LogicUnit& item);
    bool Contains(int32_t key) const;
    void Clear();  ///< ends what waits

   private:
    LogicUnit* createUnit(int32_t key, Transform* parent);
    LogicUnit* spawnUnit(int32_t key);
    void rejectWrongType(int32_t key, LogicUnit& unit);
    std::unordered_map<int32_t, Fifo<Ref<LogicUnit>>> mPoolDict;
};
