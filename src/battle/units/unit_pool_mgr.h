#pragma once
#include "battle/units/logic_unit.h"
#include "platform/fifo.h"

/// Pool of units, by the id of their model.
class UnitPoolMgr : public SingletonBase<UnitPoolMgr> {
   public:
    void PreLoad(int32_t key, int32_t count);
    /// Returns an active unit. Null if the model is missing or its unit is no `T`.
    template <class T>
    T* Spawn(int32_t key) {
        LogicUnit* const unit = spawnUnit(key);
        T* const result = dynamic_cast<T*>(unit);
        if (unit && !result) rejectWrongType(key, *unit);
        return result;
    }
    void Despawn(int32_t key, LogicUnit& item);
    bool Contains(int32_t key) const;
    void Clear();  ///< destroys the pooled units

   private:
    LogicUnit* createUnit(int32_t key, Transform* parent);
    LogicUnit* spawnUnit(int32_t key);
    void rejectWrongType(int32_t key, LogicUnit& unit);
    std::unordered_map<int32_t, Fifo<Ref<LogicUnit>>> mPoolDict;
};
